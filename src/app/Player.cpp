#include "app/Player.h"

#include "app/Identity.h"
#include "app/Placeables.h"
#include "app/SplashScreen.h"
#include "content/InternetManager.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/SecretStore.h"
#include "engine/base/System.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/graphics/Display.h"
#include "engine/graphics/Renderer.h"
#include "engine/graphics/Svg.h"
#include "engine/net/Http.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/Input.h"
#include "engine/scene/Pace.h"
#include "engine/scene/World.h"
#include "engine/sound/SoundMixer.h"
#include "engine/ui/Interface.h"
#include "engine/xr/Headset.h"
#include "engine/xr/OpenXrDevice.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/edition/Placement.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/Dialogs.h"
#include "foundation/ports/StartupFlags.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/preferences/ServerSettings.h"
#include "foundation/storage/FileLog.h"
#include "foundation/storage/StorageManager.h"
#include "foundation/storage/WebRequestConfig.h"
#include "foundation/values/ScenePaths.h"
#include "hotspots/opened/MediaHandler.h"
#include "learning/heatmaps/HeatmapSessionManager.h"
#include "learning/quiz/QuizManager.h"
#include "learning/records/LessonReporterManager.h"
#include "learning/reports/QuizReporter.h"
#include "library/MainMenu.h"
#include "library/StorageIndex.h"
#include "library/TourAddress.h"
#include "media/films/SkyboxVideoManager.h"
#include "media/models/ModelLoader.h"
#include "media/sound/AudioManager.h"
#include "media/sound/InterfaceSounds.h"
#include "panorama/CubeBuilder.h"
#include "panorama/decor/AttentionArrows.h"
#include "panorama/decor/GUIArrows.h"
#include "scripts/VRScript.h"
#include "services/Services.h"
#include "services/UpdateManager.h"
#include "session/SessionScene.h"
#include "skin/SkinGlobals.h"
#include "streaming/liveview/LiveViewScene.h"
#include "tour/FirstView.h"
#include "tour/Preparation.h"
#include "tour/TourManager.h"
#include "tour/TourSettings.h"
#include "ui/canvases/Fades.h"
#include "ui/canvases/ViewAids.h"
#include "ui/dialogs/DialogManager.h"
#include "ui/dialogs/LoadingIndicator.h"
#include "ui/dialogs/ViewMessage.h"
#include "ui/headset/HeadsetGear.h"
#include "ui/headset/MagnifyingGlass.h"
#include "ui/keyboard/WebKeyboardManager.h"
#include "ui/look/PointerLooks.h"
#include "ui/web/WebViewHolder.h"
#include "ui/widgets/VRButtonDebug.h"
#include "xr/devices/BrandSetup.h"

#include <fmt/format.h>

#include <unistd.h>

#include <chrono>
#include <csignal>
#include <cstdlib>
#include <stdexcept>
#include <thread>

namespace lumora {

/// The parts that live during the whole run. They are destroyed in reverse order.
struct Player::Parts {
    explicit Parts(std::shared_ptr<HeadsetDevice> device) : headset(std::move(device)) {}
    /// Components may end with the help of every part: a quiz closes its last result, and runs the question's scripts.
    ~Parts() { world.Quit(); }
    World world;
    Renderer renderer;
    Pointers pointers;
    Interface interface;
    Headset headset;
};

static volatile std::sig_atomic_t endAsked = 0;

/// The first signal ends the program in order, a second one at once.
static void AskToEnd(int signal) {
    endAsked = 1;
    std::signal(signal, SIG_DFL);
}

/// A screen may be switched on after the computer that starts the player.
static void AwaitDisplay() {
    if (Display::Available()) return;
    fmt::print(stderr, "lumora: The display is off, or can't be reached. The player waits for it; --offscreen needs "
                       "none.\n");
    do std::this_thread::sleep_for(std::chrono::seconds(1));
    while (!Display::Available());
}

/// Containers and scripts hand on a variable that isn't set as an empty one.
static bool IsSet(const char* variable) {
    const char* value = std::getenv(variable);
    return value && *value;
}

/// The tour that comes with the player, if the edition starts with it.
static std::string UsualTour(bool walks) {
    bool atOnce = preferences.autoStartTour.Get();
    if (!Customization::Get().appSettings.startWithSampleTour || !(atOnce || walks)) return {};
    if (atOnce && !preferences.autoStartAddress.Get().empty()) return {};
    return FindTour((StorageIndex::OwnFolder() / StorageIndex::sampleTour).string()).address;
}

/// The edition's icon, else the logo on a plate: desktops may have light bars.
static Image WindowIcon() {
    constexpr int size = 128;
    auto& icons = Customization::Get().buildIcons.standaloneIcons;
    Path file = icons.empty() ? Folders::Assets() / "icons/app.png" : Customization::Get().File(icons.front());
    Failure error;
    try {
        if (auto data = ReadFile(file, &error))
            return file.extension() == ".svg" ? Svg::Draw(*data, size, size) : DecodeImage(*data, size);
    } catch (const std::exception& problem) {
        error = FailureOf(problem);
    }
    Log::Info("[Player] The window has no icon: {}: {}", file.string(), error);
    return {};
}

/// Done last, since an edition may name anything in the scene.
static void FitSceneToEdition() {
    Placement::PlaceAll();
    Customization::Get().objectSwitcher.SwitchObjects();
    Customization::Get().brandHandler.SwitchObjects();
    for (auto& path : LumoraConfig::Get().debugHUDObjects)
        if (Object* object = GetObjectForEdition(path)) object->SetActive(LumoraConfig::Get().useDebugHUD);
    FontReplacer::Init();
}

/// Messages for the start, which wait until the user can see them.
static void AddNotices() {
    Object& notices = Object::Create("Notices");
    SplashController::onSplashScreenFinished.Add(notices, [&notices] {
        if (Path old = KeyValueStore::Get().DamagedFile(); !old.empty())
            Dialogs::Get().ShowError(LanguageTools::GetTranslation("Start/SettingsLostText", {}, {old.string()}),
                                     LanguageTools::GetTranslation("Start/SettingsLost"));
        StorageManager::WarnWhenFull();
        if (std::string folder = Folders::Data(); access(folder.c_str(), W_OK) != 0)
            ViewMessage::ShowMessageAfterLoad(LanguageTools::GetTranslation("Start/NothingKept", {}, {folder}), 10);
        notices.Add<UpdateManager>();
    });
}

Player::Player(Options given) : options(std::move(given)) {
    System::KeepFreedMemory();
    if (!options.tour.empty()) {
        FoundTour found = FindTour(options.tour);
        if (found.address.empty()) throw std::runtime_error(found.error);
        options.tour = found.address;
    }
    bool isForScript = options.visits || options.pictures || options.report;
    bool hasDesktop = IsSet("DISPLAY") || IsSet("WAYLAND_DISPLAY");
    if (!options.offscreen && !isForScript && hasDesktop) AwaitDisplay();
    if (!options.offscreen && !Display::Available()) {
        options.offscreen = true;
        if (!isForScript) {
            options.pictures = "pictures";
            options.report = *options.pictures / "report.jsonl";
            fmt::print("There is no display: the player walks through the tour by itself.\n");
        }
    }
    // Without a screen nobody can walk on or watch a splash.
    if (options.offscreen) {
        options.visits = true;
        options.overrides.push_back("skipSplashInEditor");
        options.overrides.push_back("AppSettings.startInHeadsetIfFound=false");
        // An off-screen run joins a guided session only when an option says so.
        options.overrides.insert(options.overrides.begin(), "AppSettings.allowNetworking=false");
    }
    Log::SetTerminal(false);
    LoadSettings();
    OpenDisplay();
    SoundMixer::useSoundCard = !options.offscreen;
    parts = std::make_unique<Parts>(OpenXrDevice::Find(AppInfo::appName));
    BuildScene(options.tour.empty() ? UsualTour(bool(options.visits)) : options.tour);
    if (!options.visits) AddNotices();
    walk = Object::Create("Walk").Add<Walk>(options);
}

Player::~Player() {
    if (Display::IsOpen()) RememberWindow();
    parts.reset();
    Http::Shutdown();
    Workers::Shutdown();
    Display::Close();
    FileLog::Stop();
    KeyValueStore::Close();
}

/// Its mistakes are known before there is a log file, whose first line names the edition.
void Player::LoadEdition() {
    std::vector<std::string> mistakes;
    Subscription listening = Log::ListenOnMain([&mistakes](const LogLine& line) {
        if (line.type == LogType::Error) mistakes.push_back(line.text.substr(line.text.find("] ") + 2));
    });
    AddPlaceables();
    bool mayStart = Customization::Get().Load(options.edition, options.overrides);
    listening.End();
    if (mayStart && options.edition != Options().edition) {
        KeyValueStore::UseFolder(Path("editions") / options.edition);
        SecretStore::UsePrefix(options.edition + "/");
    }
    if (Customization::Get().appSettings.useFileTokenStore) SecretStore::UseFileOnly(true);
    IdentifyProgram();
    FileLog::Start();
    for (auto& mistake : mistakes) Log::Error("[Player LoadEdition] {}", mistake);
    if (!mayStart) {
        FileLog::Stop();
        throw std::runtime_error(Join(mistakes, "\n"));
    }
    for (auto& mistake : mistakes) fmt::print(stderr, "lumora: {}\n", mistake);
}

/// The order matters: a step reads the settings that the steps before it have made.
void Player::LoadSettings() {
    LoadEdition();
    LumoraConfig::CheckWhichRun();
    ServerSettings::ForgetOtherServers();
    IdentifyUser();
    StorageManager::Init();
    FileLog::StartPublic();
    Preferences::Init();
    ServerSettings::LoadSettingsFromPrefs();
    LanguageTools::Init();
    LumoraConfig::FindLocalAddress();
    WebRequestConfig::Apply();
}

void Player::OpenDisplay() {
    Display::Options display;
    display.title = Customization::Get().ProductName();
    display.offscreen = options.offscreen;
    if (!options.offscreen) display.icon = WindowIcon();
    display.width = options.width;
    display.height = options.height;
    display.inPixels = options.sized;
    auto& store = KeyValueStore::Get();
    if (!options.offscreen && !options.sized) {
        display.width = store.GetInteger("WindowWidth").value_or(display.width);
        display.height = store.GetInteger("WindowHeight").value_or(display.height);
        display.maximised = store.GetInteger("WindowMaximised").value_or(0) != 0;
        display.fillsScreen = store.GetInteger("WindowFillsScreen").value_or(0) != 0;
        if (auto x = store.GetInteger("WindowX"), y = store.GetInteger("WindowY"); x && y) display.position = {*x, *y};
    }
    Display::Open(display);
    // The screen may be smaller than the usual size, or than last time.
    if (!options.offscreen && !options.sized && !display.maximised && !display.fillsScreen)
        Display::Resize(Display::Size().x, Display::Size().y);
}

/// The next window has the size and the place that this one would go back to.
void Player::RememberWindow() {
    if (options.offscreen || options.sized) return;
    auto& store = KeyValueStore::Get();
    store.SetInteger("WindowMaximised", Display::Maximised());
    store.SetInteger("WindowFillsScreen", Display::FillsScreen());
    glm::vec2 pixels = Display::Size();
    auto position = Display::WindowPosition();
    if (!Display::Maximised() && !Display::FillsScreen()) {
        // Windows open in the desktop's units, not in pixels.
        glm::ivec2 size = glm::round(pixels / Display::Density());
        store.SetInteger("WindowWidth", size.x);
        store.SetInteger("WindowHeight", size.y);
    } else if (position) {
        auto x = store.GetInteger("WindowX"), y = store.GetInteger("WindowY");
        if (x && y && Rect{*position, pixels / Display::PixelsPerPoint()}.Contains({*x, *y})) return;
        // Without a place of last time on this screen, it would go back to the middle.
        glm::vec2 size(store.GetInteger("WindowWidth").value_or(options.width),
                       store.GetInteger("WindowHeight").value_or(options.height));
        *position += glm::max(pixels - size * Display::Density(), 0.0f) / 2.0f / Display::PixelsPerPoint();
    }
    if (!position) return;
    store.SetInteger("WindowX", position->x);
    store.SetInteger("WindowY", position->y);
}

void Player::BuildScene(std::string firstTour) {
    Object::Create("InternetManager").Add<InternetManager>();
    CameraRig rig = BuildCameraRig();
    BuildPointers(rig);
    BuildViewAids(rig);
    BrandSetup::Build();
    BuildHeadsetGear(rig);
    MagnifyingGlass::Build(rig);
    CubeBuilder::BuildHolders();
    BuildFadeOverlay();
    LoadingIndicator::Build();
    FirstView::Build();
    ViewMessage::Build();
    DialogManager::Build();
    MainMenu::Build();
    WebKeyboardManager::Build();
    VRButtonDebug::Build();
    SplashScreen::Build();
    Object::Create("VRScript").Add<VRScript>();
    WebViewHolder::Build();
    SkyboxVideoManager::Build();
    SkinGlobals::Build();
    AudioManager& sounds = AudioManager::Build();
    sounds.GetObject().Add<InterfaceSounds>();
    MediaHandler::Register(sounds);
    ModelLoader::Build();
    AttentionArrows::Build().GetObject().Add<GUIArrows>();
    HeatmapSessionManager::Build();
    QuizManager::Build();
    QuizReporter::Build();
    LessonReporterManager::Build();
    BuildServices();
    TourManager::Build(std::move(firstTour));
    Object::Create("TourSettings").Add<TourSettings>();
    Object::Create("Preparation").Add<Preparation>();
    if (Customization::Get().appSettings.allowNetworking) BuildSession();
    if (Customization::Get().appSettings.allowVelaStreaming) BuildLiveView();
    FitSceneToEdition();
}

int Player::Run() {
    World& world = parts->world;
    for (int signal : {SIGINT, SIGTERM}) std::signal(signal, AskToEnd);
    while (!world.Quitting()) {
        world.Step();
        if (Input::Down(Key::F11)) {
            RememberWindow(); // a window that fills the screen does not tell where it goes back to
            Display::SwitchFullScreen();
        }
        Display::Sleep(Pace::Rest());
        if (Input::State().quitAsked || endAsked) world.Quit();
    }
    return walk->Conclude();
}

} // namespace lumora
