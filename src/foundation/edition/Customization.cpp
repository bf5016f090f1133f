/*
 * Builds the loaded edition from an ordered list of sources: the edition files from the furthest
 * base to the edition itself, then the secrets, then the command line. Load gathers that list, and
 * a SettingsReader over it fills the members here and the global LumoraConfig and ServiceSettings.
 * View distances, fonts and the app name are set after that, because they depend on settings just
 * read. The folders collected along the way run in the opposite order and serve File.
 */
#include "foundation/edition/Customization.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/text/Fonts.h"
#include "foundation/edition/Placement.h"
#include "foundation/edition/ServiceSettings.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/ViewDistances.h"

#include <algorithm>
#include <optional>

namespace lumora {

namespace {

// Logs each failure itself, whether the file can't be read, isn't JSON or has a root that is no
// object, so callers only have to pass the empty result on.
std::optional<SettingsSource> ReadSource(const Path& file, bool secret) {
    SettingsSource source{file.string(), {}, {}, secret};
    std::string error;
    Failure unread;
    if (auto text = ReadFile(file, &unread)) {
        source.text = std::move(*text);
        if (auto values = ParseJson(source.text, &error); values && values->is_object()) {
            source.values = std::move(*values);
            return source;
        }
        if (error.empty()) error = "must be an object with settings classes";
        error = source.name + ": " + error;
    } else {
        error = unread.ForLog();
    }
    Log::Error("[Customization Load] {}", error);
    return {};
}

/// The names of all editions, for an author who has misspelt one.
std::string EditionNames() {
    std::vector<std::string> names;
    std::error_code problem;
    // With the error code, a folder that can't be opened gives an empty list instead of an
    // exception.
    for (auto& entry : std::filesystem::directory_iterator(Folders::Assets() / "editions", problem))
        if (std::filesystem::exists(entry.path() / "edition.json", problem))
            names.push_back(entry.path().filename().string());
    std::ranges::sort(names);
    return Join(names, ", ");
}

/// Adds an edition's file, after those of the editions on which it is based, and their folders in the other order.
bool AddEdition(std::string_view name, std::vector<SettingsSource>& sources, std::vector<Path>& folders) {
    constexpr size_t longestChain = 8;
    std::vector<SettingsSource> chain;
    // Walks from the edition towards its bases, and a file without basedOn ends the walk. An empty
    // name reads nothing and still succeeds.
    for (std::string next(name); !next.empty();) {
        // Added before the check, so Name() gives the edition asked for even if it has no file.
        folders.push_back(Folders::Assets() / "editions" / next);
        Path file = folders.back() / "edition.json";
        if (!std::filesystem::exists(file)) {
            std::string asking = chain.empty() ? "" : fmt::format("{}: basedOn: ", chain.back().name);
            Log::Error("[Customization Load] {}There is no edition \"{}\", only {}", asking, next, EditionNames());
            return false;
        }
        auto source = ReadSource(file, false);
        if (!source) return false;
        // Cleared first, so that the name just read can't remain and be read again.
        next.clear();
        Fill(source->values, "basedOn", next);
        // basedOn is no settings class, so it is taken out before a reader sees the values.
        // Erasing returns the following member, hence no step forward in that case.
        for (auto member = source->values.begin(); member != source->values.end();)
            member = EqualsIgnoringCase(member.key(), "basedOn") ? source->values.erase(member) : std::next(member);
        chain.push_back(std::move(*source));
        // Eight files pass and a ninth is refused. Two editions based on each other would
        // otherwise keep this loop going for ever.
        if (chain.size() <= longestChain) continue;
        Log::Error("[Customization Load] {}: editions are based on each other in a circle", chain.front().name);
        return false;
    }
    // If C is based on B and B on A, the sources become A, B, C while the folders stay C, B, A.
    // After a failure the sources are untouched, but the folders already hold the names tried.
    sources.assign(std::make_move_iterator(chain.rbegin()), std::make_move_iterator(chain.rend()));
    return true;
}

/// What holds at every start adds to what the sources before have set: the last entry with a name counts. The numbers
/// of the third list belong to one edition.
void JoinPreferences(PreferencesOverride& joined, const std::vector<SettingsSource>& sources) {
    // The lists read from all sources together are thrown away and rebuilt; the rest of the object
    // stays as it was read.
    joined.customPreferences.clear();
    joined.forceCustomPreferences.clear();
    for (auto& source : sources) {
        // A reader over a single source gives that source's entries alone. With X=1 in a base and
        // X=2 in the edition, the list holds both in this order, and X=2 counts.
        auto own = SettingsReader({source}).Read<PreferencesOverride>();
        std::ranges::move(own.customPreferences, std::back_inserter(joined.customPreferences));
        std::ranges::move(own.forceCustomPreferences, std::back_inserter(joined.forceCustomPreferences));
    }
}

bool IsReadByOthers(const Path& file) {
    using std::filesystem::perms;
    // One bit for group or others is enough, even for writing: mode 0600 passes, 0640 doesn't.
    return (std::filesystem::status(file).permissions() & (perms::group_all | perms::others_all)) != perms::none;
}

/// "viewerMode=Server", or with its class, "AppSettings.startInVRStandalone"; a name alone switches something on.
SettingsSource ReadOverrides(const std::vector<std::string>& overrides) {
    SettingsSource source{.name = "command line", .typed = true};
    for (auto& text : overrides) {
        // Only the first equals sign divides, so a value may contain more of them. The dot is
        // looked for in the name alone: "a=1.5" still goes to LumoraConfig.
        size_t sign = text.find('=');
        std::string name = text.substr(0, sign), value = sign == text.npos ? "true" : text.substr(sign + 1);
        if (size_t dot = name.find('.'); dot != name.npos)
            source.values[name.substr(0, dot)][name.substr(dot + 1)] = value;
        else
            source.values["LumoraConfig"][name] = value;
    }
    return source;
}

/// The same settings, each with another value.
SettingsSource WithOtherValues(SettingsSource overrides) {
    for (auto& settings : overrides.values)
        for (auto& value : settings) {
            // Relies on ReadOverrides, which stores every value as text.
            auto text = value.get<std::string>();
            // "false" and "0" become "1", whereas "90" becomes "0".
            bool isOff = EqualsIgnoringCase(text, "false") || ReadNumber(text) == 0;
            value = isOff ? "1" : "0";
        }
    return overrides;
}

// These are copies, so the exchange in WithOtherOverrides doesn't reach them.
void ApplyDistances(const AppSettings& settings) {
    ViewDistances::panoImageDistance = settings.panoImageDistance;
    ViewDistances::hotspotTargetDistance = settings.hotspotTargetDistance;
    ViewDistances::polyHotspotTargetDistance = settings.polyHotspotTargetDistance;
    ViewDistances::audioTargetDistance = settings.audioTargetDistance;
    ViewDistances::questionTargetDistance = settings.questionTargetDistance;
    ViewDistances::mediaOverlayDistance = settings.mediaOverlayDistance;
    ViewDistances::mediaTargetDistance = settings.mediaTargetDistance;
    ViewDistances::panoControlAngle = settings.panoControlAngle;
}

} // namespace

Customization::Customization() = default;

Customization& Customization::Get() {
    static Customization edition;
    return edition;
}

// Goes on after most failures, so that one start logs as many mistakes as possible; `sound`
// remembers that there was a grave one.
bool Customization::Load(std::string_view name, const std::vector<std::string>& overrides) {
    std::vector<SettingsSource> sources;
    folders.clear();
    bool sound = AddEdition(name, sources, folders);
    // Handed over before the secrets and the command line join the list, so it gets edition files
    // alone.
    if (sound) Placement::Keep(sources);
    auto add = [&](const Path& file, bool secret) {
        auto source = ReadSource(file, secret);
        if (source) sources.push_back(std::move(*source));
        // Moving the content out leaves the optional filled, so this still tells whether the file
        // was read.
        sound = sound && source;
    };
    Path secrets = Folders::Data() / "editions" / name / "secrets.json";
    // An edition without secrets is no mistake.
    if (std::filesystem::exists(secrets)) {
        if (IsReadByOthers(secrets)) {
            Log::Error("[Customization Load] {} is not read: other users could read it too", secrets.string());
            sound = false;
        } else {
            add(secrets, true);
        }
    }
    // Added even when there are no overrides, and last: the exchange of values below takes the
    // back of the list for the command line.
    sources.push_back(ReadOverrides(overrides));

    otherwise.reset();
    if (!overrides.empty()) {
        auto changed = sources;
        changed.back() = WithOtherValues(std::move(changed.back()));
        // This reader's mistakes aren't logged, since they would concern values that nobody wrote.
        SettingsReader reader(std::move(changed));
        otherwise = {reader.Read<AppSettings>(), reader.Read<PrivacySettings>()};
    }
    SettingsReader reader(sources);
    ReadSettings(reader);
    // Must follow ReadSettings, which assigns the whole of preferencesOverride and would undo the
    // joining.
    JoinPreferences(preferencesOverride, sources);
    LumoraConfig::Get() = reader.Read<LumoraConfig>();
    ServiceSettings::Get() = reader.Read<ServiceSettings>();
    for (auto& mistake : reader.Mistakes()) Log::Error("[Customization Load] {}", mistake);
    sound = sound && !reader.HasGraveMistake();
    ApplyDistances(appSettings);
    for (auto& font : appFonts.fontFiles)
        if (!Fonts::Add(File(font).string()))
            Log::Error("[Customization Load] AppFonts.fontFiles: {} is missing, or no font", File(font).string());
    // ProductName looks at the viewer mode, so LumoraConfig has to be in place by now.
    AppInfo::appName = ProductName();
    return sound;
}

void Customization::ReadSettings(SettingsReader& reader) {
    appSettings = reader.Read<AppSettings>();
    appGraphics = reader.Read<AppGraphics>();
    buildIcons = reader.Read<BuildIcons>();
    colorSettings = reader.Read<ColorSettings>();
    appSkinSettings = reader.Read<AppSkinSettings>();
    appFonts = reader.Read<AppFonts>();
    appQuestionSettings = reader.Read<AppQuestionSettings>();
    appLrsSettings = reader.Read<AppLrsSettings>();
    appSessionSettings = reader.Read<AppSessionSettings>();
    appStreamSettings = reader.Read<AppStreamSettings>();
    privacySettings = reader.Read<PrivacySettings>();
    preferencesOverride = reader.Read<PreferencesOverride>();
    appController = reader.Read<AppController>();
    objectSwitcher = reader.Read<ObjectSwitcher>();
    brandHandler = reader.Read<BrandHandler>();
    // The result isn't kept; the read is there for what the reader gathers, such as the lines of
    // ListSettings.
    reader.Read<Placement>();
}

// The new object also drops the folders and the other values; the settings kept outside it need
// resetting one by one.
void Customization::Reset() {
    *this = Customization();
    LumoraConfig::Get() = LumoraConfig();
    ServiceSettings::Get() = ServiceSettings();
    Placement::Keep({});
}

const std::string& Customization::ProductName() const {
    bool isStation = LumoraConfig::Get().viewerMode == ViewerMode::Server;
    return isStation ? appSettings.appNameServer : appSettings.appName;
}

// The edition's own folder comes first, so its file hides one of the same name in a base. A file
// found nowhere gets its path in the own folder, so the result needn't exist.
Path Customization::File(std::string_view file) const {
    if (file.empty()) return {};
    std::error_code problem;
    for (auto& folder : folders)
        if (std::filesystem::exists(folder / file, problem)) return folder / file;
    return folders.empty() ? Path(file) : folders.front() / file;
}

// Without overrides `ask` isn't called at all. Only the app and privacy settings are exchanged, in
// place, so references to them show the other values meanwhile.
void Customization::WithOtherOverrides(const std::function<void()>& ask) {
    if (!otherwise) return;
    auto exchange = [this] {
        std::swap(appSettings, otherwise->appSettings);
        std::swap(privacySettings, otherwise->privacySettings);
    };
    exchange();
    ask();
    exchange();
}

std::string Customization::ListSettings() {
    SettingsReader reader({});
    // A temporary object takes the defaults, so the loaded edition keeps its values.
    Customization().ReadSettings(reader);
    reader.Read<LumoraConfig>();
    reader.Read<ServiceSettings>();
    return reader.List();
}

} // namespace lumora
