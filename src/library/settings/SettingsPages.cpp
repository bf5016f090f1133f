/*
 * Decides which sections the settings have and which rows stand in each. SettingsSections pairs
 * each name with a function that fills a page, and the menu calls that function whenever it shows
 * the section. Edition, device and existing managers are therefore asked anew each time a page is
 * filled. What can change while a page is open is handed to the rows as functions, not as values.
 * Other code adds its own sections through AddSettingsSection, which must happen before the menu
 * takes the list.
 */
#include "library/settings/SettingsPages.h"

#include "content/CacheManager.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Texts.h"
#include "engine/pointers/Pointers.h"
#include "engine/xr/Headset.h"
#include "foundation/edition/Customization.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/preferences/Consent.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"
#include "foundation/storage/VelaLogging.h"
#include "learning/heatmaps/HeatmapSessionManager.h"
#include "learning/records/LessonReporterManager.h"
#include "media/models/ModelMaterialCache.h"
#include "services/server/PrivacyManager.h"
#include "ui/canvases/DynamicCanvasScaler.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

// Keeps a reference and reads the preference at each call, so the condition follows the switch in
// the row above it. The preference must outlive the row.
std::function<bool()> IsOn(UserChoice<bool>& preference) {
    return [&preference] { return preference.Chosen(); };
}

// Returns the row, so that a further condition or an explanation can follow, as for bare hands,
// which also need a headset that tracks them.
SettingsRow& ForHeadsets(SettingsRow& row) {
    return row.OnlyWhile([] { return XRManager::vrActive; }, "Settings/OnlyInHeadset");
}

// There may be no device, which counts as one that does not see hands.
bool HeadsetSeesHands() {
    HeadsetDevice* device = Headset::Get().Device();
    return device && device->TracksHands();
}

void FillLanguagePage(SettingsPage& page) {
    std::vector<ChoiceList::Choice> languages;
    // The name is both the words in the list and the value that is stored, unlike the choices with
    // terms, where the two differ.
    for (const std::string& name : LanguageTools::GetLanguages()) languages.push_back({name, name});
    page.AddChoice(preferences.language, "Settings/Language", std::move(languages), true)
        .Explain("Settings/LanguageSmall");
}

void FillPointingPage(SettingsPage& page) {
    ForHeadsets(page.AddChoice(preferences.handedness, "Settings/Hand",
                               {{"Settings/RightHand", "Right"}, {"Settings/LeftHand", "Left"}}));
    // A phone in its viewer can only use the gaze, and a tablet only fingers.
    if (auto brand = LumoraConfig::Get().buildForBrand; brand != XRDeviceBrand::Tablet) {
        // The brand for phone viewers gets no switch, since the gaze is its only way to point, but
        // it does get the time below.
        if (brand != XRDeviceBrand::Cardboard) {
            SettingsRow& gaze = page.AddSwitch(preferences.gazeMode, "Settings/Gaze").Explain("Settings/GazeSmall");
            // The switch sets gazeMode by itself. This handler also stores the user's choice in
            // keepGazeMode. It looks for the toggle within the row, so AddSwitch must have put it
            // there.
            gaze.GetObject().GetBelow<Toggle>(true)->onChanged.Add(gaze,
                                                                   [](bool on) { preferences.keepGazeMode.Set(on); });
        }
        page.AddSpinner(preferences.gazeTimer, "Settings/GazeTime", {0.5f, 5, 0.5f, 1, "Settings/Seconds"});
    }
    if (preferences.allowDualControllers.Get())
        ForHeadsets(page.AddSwitch(preferences.useDualControllers, "Settings/BothControllers"));
    if (preferences.allowHands.Get())
        ForHeadsets(page.AddSwitch(preferences.useHands, "Settings/BareHands"))
            .OnlyWhile(HeadsetSeesHands, "Settings/NoHands");
    // The lower limit is above 0, so the slider moves by factors: its middle is 1, the plain size,
    // and each of the 20 steps changes the size by about 7 percent.
    if (Customization::Get().appSettings.allowSkin)
        page.AddSlider(preferences.skinScale, "Settings/PanelSize", 0.5f, 2).Explain("Settings/PanelSizeSmall");
}

void FillTurningPage(SettingsPage& page) {
    ForHeadsets(page.AddSwitch(preferences.swipeEnabled, "Settings/Steps").Explain("Settings/StepsSmall"));
    // Two conditions hold for this row: a headset is in use, and turning in steps is switched on.
    ForHeadsets(page.AddSpinner(preferences.swipeAngle, "Settings/StepAngle", {15, 90, 15, 0, "Settings/Degrees"}))
        .OnlyWhile(IsOn(preferences.swipeEnabled));
    page.AddSwitch(preferences.reverseMouseDrag, "Settings/Drag", true).Explain("Settings/DragSmall");
    if (preferences.allowTilt.Get())
        ForHeadsets(page.AddSwitch(preferences.useTilt, "Settings/Horizon").Explain("Settings/HorizonSmall"));
}

void FillSoundPage(SettingsPage& page) {
    // With 0 as the lower limit the slider moves evenly, by 0.05 a step; factors could not reach
    // silence.
    SettingsRow& loudness = page.AddSlider(preferences.globalVolume, "Settings/Loudness", 0, 1);
    // A sound lets the user judge the new volume.
    loudness.GetObject().GetBelow<Slider>(true)->onChanged.Add(loudness, [](float) { ButtonSounds().Click(); });
}

/// How to get back to the usual folder for tours, while another one is in use.
std::string WayToUsualFolder() {
    const std::string& usual = StorageManager::usualStoragePath;
    // No text while the usual folder is in use, as there is no way back to tell of.
    if (usual == StorageManager::internalStoragePath) return {};
    return LanguageTools::GetTranslation("Settings/FolderSmall", {}, {GetUserPath(usual)});
}

/// The folder can also be typed: in a headset the desktop's window is not visible, and not every desktop has one.
void AddFolderRow(SettingsPage& page) {
    SettingsRow& row = page.AddRow("Folder", "Settings/Folder").Show(WayToUsualFolder);
    VRInputField& field = Look::AddField("Path", row.End(), 340);
    field.shared = false;
    // Puts the folder in use into the field. It serves for the first filling, after a change of
    // folder and at the end of typing.
    auto show = [&field] { field.SetText(StorageManager::internalStoragePath, false); };
    // The event is static and outlives this row, which is destroyed when a section is shown again.
    // The handler writes to the field, so it is bound to it.
    StorageManager::OnStorageChanged.Add(field, show);
    field.onEndEdit.Add(field, [show](auto&) { show(); });
    field.onSubmit.Add(field, [&field](const std::string& typed) {
        std::string folder(Trim(typed));
        // With an error code, is_directory returns false instead of throwing, for example for a
        // folder that may not be read.
        std::error_code problem;
        // An empty text goes to SetFolder without a check. Any other must start with "/", since a
        // relative path would be looked up from wherever the program happens to run.
        if (folder.empty() || (folder.starts_with('/') && std::filesystem::is_directory(folder, problem)))
            return StorageManager::SetFolder(folder);
        // The end of typing puts the folder in use back. What was mistyped stays, to be mended.
        Pointers::Get().Select(nullptr);
        field.SetText(folder, false);
        Dialogs::Get().ShowError(LanguageTools::GetTranslation("Settings/NoSuchFolder"), "");
    });
    show();
    if (XRManager::vrActive) return;
    Look::AddButton("Choose", row.End(), "Settings/Choose", nullptr, Look::ButtonKind::Usual,
                    VRButton::VRButtonTypes::Setting)
        .button->onClick.Add(row, StorageManager::PickFolder);
}

/// For editions that let their users choose how large a part of the interface is.
void AddSizeRow(SettingsPage& page) {
    // Without a scaler there is nothing to resize, so the row is left out.
    if (DynamicCanvasScaler::All().empty()) return;
    constexpr float step = 1.15f;
    SettingsRow& row = page.AddRow("Size", "Settings/Size").Show([] {
        // Asked again here, because this runs later, when the scalers may have gone. The first one
        // stands for all, since the buttons change them together.
        auto all = DynamicCanvasScaler::All();
        // The size is the inverse of the resolution: the more units fit on the canvas, the smaller
        // each part looks. With a default of 1000, a resolution of 1150 is shown as 87 %.
        return all.empty() ? "" : fmt::format("{:.0f} %", 100 * all[0]->defaultResolution / all[0]->Resolution());
    });
    auto add = [&](const char* name, const char* words, const char* icon, float factor) {
        // `factor` is copied, since it is a parameter of `add` and gone by the time of the click.
        Look::AddIconButton(name, row.End(), words, icon).button->onClick.Add(row, [factor] {
            for (auto* scaler : DynamicCanvasScaler::All()) {
                scaler->SetPreviewResolution(scaler->Resolution() * factor);
                scaler->ApplyPreview();
            }
        });
    };
    // Smaller multiplies the resolution and Larger divides it by the same factor, so one click on
    // each leads back to the start.
    add("Smaller", "Settings/Smaller", Look::Icon::minus, step);
    add("Larger", "Settings/Larger", Look::Icon::plus, 1 / step);
}

void FillToursPage(SettingsPage& page) {
    const AppSettings& edition = Customization::Get().appSettings;
    page.AddChoice(preferences.startMenu, "Settings/StartMenu",
                   {{"MainMenu/Featured", "Featured"},
                    {"MainMenu/Favorites", "Favorites"},
                    {"MainMenu/Storage", "Storage"},
                    {"MainMenu/Online", "Online"}})
        .Explain("Settings/StartMenuSmall");
    // The switch is there only when a tour could start by itself: the edition's sample or one
    // whose address is set.
    if (edition.startWithSampleTour || !preferences.autoStartAddress.Get().empty())
        page.AddSwitch(preferences.autoStartTour, "Settings/AutoStart").Explain("Settings/AutoStartSmall");
    page.AddSwitch(preferences.hotspotsMarkVisitedPanoramas, "Settings/MarkVisited");
    page.AddSwitch(preferences.alwaysShowTitles, "Settings/ShowNames");
    page.AddSwitch(preferences.showCompass, "Settings/Compass").Explain("Settings/CompassSmall");
    AddSizeRow(page);
    AddFolderRow(page);
    page.AddSwitch(preferences.inactivityTimerEnabled, "Settings/Inactivity");
    page.AddSpinner(preferences.inactivityTime, "Settings/InactivityTime", {1, 60, 1})
        .OnlyWhile(IsOn(preferences.inactivityTimerEnabled));
}

void AddCourseRows(SettingsPage& page, LessonReporterManager& lesson) {
    // Being refused is asked first, because a lesson can be refused and connected at once, and the
    // refusal is what the user must learn. Whatever still waits is told in a second sentence.
    auto standing = [&lesson] {
        const char* term = lesson.IsRefused()     ? "Settings/CourseRefused"
                           : lesson.IsConnected() ? "Settings/CourseConnected"
                                                  : "Settings/CourseSmall";
        std::string text = LanguageTools::GetTranslation(term, {}, {lesson.Host()});
        return lesson.Waiting() == 0 ? text : text + " " + LanguageTools::GetTranslation("Settings/CourseWaiting");
    };
    // While connected, only Disconnect is on offer; while not connected, only Connect, unless it
    // was refused. When refused while connected, both are, so the user can try again or end the
    // lesson.
    page.AddButton("Connect", "Settings/Course", "Settings/Connect", [&lesson] { lesson.Connect(); })
        .Show(standing)
        .OnlyWhile([&lesson] { return !lesson.IsConnected() || lesson.IsRefused(); });
    page.AddButton("Disconnect", "Settings/EndLesson", "Settings/Disconnect", [&lesson] { lesson.Disconnect(); })
        .Explain("Settings/EndLessonSmall")
        .OnlyWhile([&lesson] { return lesson.IsConnected(); });
}

void AddHeatmapRows(SettingsPage& page, HeatmapSessionManager& heatmaps) {
    page.AddSwitch(preferences.useHeatmaps, "Settings/Heatmaps")
        .Explain("Settings/HeatmapsSmall")
        .OnlyWhile(Consent::ToData, "Settings/NeedsConsent");
    // Off during an export, so that no second one is started from here before the first has ended.
    page.AddButton("Pictures", "Settings/Looks", "Settings/SavePictures", [&heatmaps] { heatmaps.SaveAsPictures(); })
        .OnlyWhile([&heatmaps] { return !heatmaps.IsExporting(); }, "Settings/SavingPictures");
}

void AddConsentRows(SettingsPage& page, PrivacyManager& privacy) {
    // The words are a function, since the answer can change in the dialog that this button opens.
    page.AddButton("Consent", "Settings/Consent", "Settings/Change", [&privacy] { privacy.OpenPrivacyDialog(); })
        .Show([] {
            return LanguageTools::GetTranslation(Consent::ToData() ? "Settings/ConsentGiven"
                                                                   : "Settings/ConsentNotGiven");
        });
    // The pairs hold pointers, so that each switch is bound to the preference itself and not to a
    // copy. All three depend on the general consent to data.
    for (auto [preference, words] : {std::pair(&preferences.consentErrorLogging, "Settings/ErrorReports"),
                                     std::pair(&preferences.consentUsageLogging, "Settings/UsageReports"),
                                     std::pair(&preferences.consentAnonymousTracking, "Settings/Counting")})
        page.AddSwitch(*preference, words).OnlyWhile(Consent::ToData, "Settings/NeedsConsent");
}

/// Whether others can watch this device's view: that of a headset, but not that of a guide's station.
bool CanBeWatched() {
    return Customization::Get().appSettings.allowVelaStreaming && LumoraConfig::Get().viewerMode != ViewerMode::Server;
}

void AddLiveViewRows(SettingsPage& page) {
    page.AddSwitch(preferences.runVelaServer, "Settings/LiveView").Explain("Settings/LiveViewSmall");
    page.AddSwitch(preferences.velaForEverybody, "Settings/LiveViewForAll")
        .Explain("Settings/LiveViewForAllSmall")
        .OnlyWhile(IsOn(preferences.runVelaServer));
}

// Adds rows only for the managers that exist. The rows keep references to them, so a manager must
// outlive the page. SettingsSections asks for the same four things; a further group of rows here
// needs its condition there too, or the section may be absent.
void FillPrivacyPage(SettingsPage& page) {
    if (auto* privacy = PrivacyManager::Instance()) AddConsentRows(page, *privacy);
    if (CanBeWatched()) AddLiveViewRows(page);
    if (auto* lesson = LessonReporterManager::Instance()) AddCourseRows(page, *lesson);
    if (auto* heatmaps = HeatmapSessionManager::Instance()) AddHeatmapRows(page, *heatmaps);
}

/// A server may send this message at any time.
std::string SettingsMessage() { return KeyValueStore::Get().GetText("SettingsMessage").value_or(""); }

void FillAboutPage(SettingsPage& page) {
    page.AddRow("Version", "Settings/Version").Show(SettingsMessage);
    page.AddRow("Serial", "Settings/Serial").Show([] { return AppInfo::userDeviceSerial; });
    // Shared by the two functions below, which outlive this one: `clear` sets it to false, and the
    // row's condition reads it. The caches are looked at once for each filling of the page.
    auto kept = std::make_shared<bool>();
    // For a folder that does not exist, is_empty returns false and sets the error. Without asking
    // for the error afterwards, a cache that was never made would count as filled.
    std::error_code missing;
    *kept = (!std::filesystem::is_empty(CacheManager::CacheDirectory(), missing) && !missing) ||
            ModelMaterialCache::GetStats().totalTextures > 0;
    auto clear = [kept] {
        CacheManager::ClearCache();
        ModelMaterialCache::ClearCache();
        *kept = false;
    };
    page.AddButton("Cache", "Settings/Cache", "Settings/Clear", clear)
        .Explain("Settings/CacheSmall")
        .OnlyWhile([kept] { return *kept; }, "Settings/CacheEmpty");
    if (VelaLogging::Instance())
        page.AddSwitch(preferences.debugLogging, "Settings/NetworkLog").Explain("Settings/NetworkLogSmall");
    if (!Customization::Get().appSettings.brandedVersion)
        page.AddSwitch(preferences.showDebugTools, "Settings/DebugTools").Explain("Settings/DebugToolsSmall");
}

// A static within a function is built at its first use, so sections can be added even while other
// globals are being set up.
std::vector<SettingsSection>& MoreSections() {
    static std::vector<SettingsSection> sections;
    return sections;
}

} // namespace

// The first section of a name stays, and a later one with the same name is dropped, so adding
// twice does no harm. Only the added sections are compared, so a name must differ from the
// built-in ones.
void AddSettingsSection(SettingsSection section) {
    auto& sections = MoreSections();
    if (std::ranges::find(sections, section.name, &SettingsSection::name) == sections.end())
        sections.push_back(std::move(section));
}

// The order here is the order of the buttons. Added sections come after Tours, while Privacy and
// About stay at the end. The names are also used by the menu to find the labels' terms.
std::vector<SettingsSection> SettingsSections() {
    std::vector<SettingsSection> sections{{"Language", FillLanguagePage},
                                          {"Pointing", FillPointingPage},
                                          {"Turning", FillTurningPage},
                                          {"Sound", FillSoundPage},
                                          {"Tours", FillToursPage}};
    std::ranges::copy(MoreSections(), std::back_inserter(sections));
    // Left out when FillPrivacyPage would have no rows to add. With it and without added sections
    // there are 7 sections, otherwise 6.
    if (LessonReporterManager::Instance() || HeatmapSessionManager::Instance() || PrivacyManager::Instance() ||
        CanBeWatched())
        sections.push_back({"Privacy", FillPrivacyPage});
    sections.push_back({"About", FillAboutPage});
    return sections;
}

} // namespace lumora
