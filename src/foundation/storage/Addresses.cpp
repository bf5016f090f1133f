#include "foundation/storage/Addresses.h"

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "engine/net/LocalFile.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/preferences/Preferences.h"
#include "foundation/storage/FileKinds.h"
#include "foundation/storage/PersonalData.h"
#include "foundation/storage/StorageManager.h"

#include <algorithm>
#include <system_error>

namespace lumora {

namespace {

constexpr std::string_view Storage = "storage://", StorageExternal = "storageext://";

bool IsFile(std::string_view url) { return StartsWithIgnoringCase(url, AppInfo::filePrefix); }

std::string WithSlashes(std::string_view text) {
    std::string plain(text);
    std::replace(plain.begin(), plain.end(), '\\', '/');
    return plain;
}

/// The content folder for "storage://" (or "storageext://"); when that is missing, the other one.
const std::string& StorageFolder(bool external) {
    const std::string &inside = StorageManager::internalStoragePath, &outside = StorageManager::externalStoragePath;
    return external ? (StorageManager::externalFound ? outside : inside)
                    : (StorageManager::internalFound ? inside : outside);
}

[[maybe_unused]] const bool rulesAreKnown = [] {
    Address::rules = {.folderBehind = [](std::string_view scheme) -> std::string {
                          if (scheme == "customtours") return RemoveFilenameFromUrl(preferences.FeaturedTours());
                          bool external = scheme == "storageext";
                          const std::string& folder =
                              external || scheme == "storage" ? StorageFolder(external) : std::string();
                          return folder.empty() ? folder : AppInfo::filePrefix + folder;
                      },
                      .openFolders =
                          [] {
                              return std::vector{(Folders::Assets() / "").string(), StorageManager::internalStoragePath,
                                                 StorageManager::externalStoragePath};
                          },
                      .mayLeave = PersonalData::MayLeave};
    return true;
}();

/// The absolute path in a "file:" address or a text without scheme. Windows paths begin with a drive.
std::string FilePath(std::string_view url) {
    if (url.starts_with("file:")) url.remove_prefix(5);
    url.remove_prefix(std::min(url.find_first_not_of('/'), url.size()));
    bool drive = url.size() > 1 && url[1] == ':';
    return (drive ? "" : "/") + std::string(url);
}

} // namespace

std::string FullUrl(std::string_view url, std::string_view path) {
    return (path.empty() ? Address() : Address::OfTour(path)).Named(url).Text();
}

std::string GetLocalUrl(std::string_view url) {
    std::string plain = WithSlashes(url);
    if (plain.starts_with(Storage) || plain.starts_with(StorageExternal)) plain = Address::OfTour(plain).Text();
    return IsFile(plain) ? FilePath(plain) : plain;
}

std::string GetUniversalUrl(std::string_view url) {
    std::string plain = WithSlashes(url);
    if (IsWebAddress(plain)) return plain;
    std::string path = IsFile(plain) ? FilePath(plain) : plain;
    for (auto [scheme, folder] : {std::pair(Storage, &StorageManager::internalStoragePath),
                                  std::pair(StorageExternal, &StorageManager::externalStoragePath)})
        if (!folder->empty() && path.starts_with(*folder)) return std::string(scheme) + path.substr(folder->size());
    return plain;
}

std::string GetUserPath(std::string_view path) {
    std::string plain = Replace(std::string(path), Storage, StorageManager::internalStoragePath);
    plain = Replace(plain, StorageExternal, StorageManager::externalStoragePath);
    return Replace(plain, "/storage/emulated/0/", "Internal shared storage/\n");
}

bool IsWebAddress(std::string_view url) {
    return StartsWithIgnoringCase(url, "http://") || StartsWithIgnoringCase(url, "https://");
}

std::string XmlFileNamedIn(std::string_view page) {
    static const Pattern quotedXml(R"re("([^"]*+)(?<=\.xml)")re");
    auto named = quotedXml.Find(page);
    return named ? (*named)[1] : std::string();
}

std::string GetBasePath(std::string_view url) {
    static const Pattern parts(R"(^([a-z][a-z0-9+.-]*)://(?:[^/?#]*@)?([^/?#]*)([^?#]*))", Pattern::IgnoreCase);
    auto match = parts.Find(url);
    if (!match) return {};
    std::string scheme = LowerAscii((*match)[1]), host = LowerAscii((*match)[2]), path = (*match)[3];
    std::string_view usualPort = scheme == "http" ? ":80" : scheme == "https" ? ":443" : "";
    if (!usualPort.empty() && host.ends_with(usualPort)) host.resize(host.size() - usualPort.size());

    size_t name = path.rfind('/') + 1;
    if (path.find('.', name) != std::string::npos) path.resize(name);
    if (path.empty()) path = "/";
    if (path.size() > 1 && path.back() == '/') path.pop_back();
    return scheme + "://" + host + path;
}

std::string GetMainAddress(std::string_view url) {
    static const Pattern host(R"(^(?:[a-z][a-z0-9+.-]*://)?(?:[^/?#]*@)?(\[[^\]]*\]|[^/?#:]*))", Pattern::IgnoreCase);
    auto match = host.Find(url);
    return match ? (*match)[1] : std::string();
}

std::string RemoveFilenameFromUrl(std::string_view url) {
    std::string plain = WithSlashes(url);
    size_t slash = plain.rfind('/');
    return slash == std::string::npos ? plain : plain.substr(0, slash + 1);
}

std::string GetUrlParameter(std::string_view url, std::string_view name) {
    std::string wanted = std::string(name) + "=";
    for (size_t at = url.find_first_of("?&#"); at != std::string_view::npos; at = url.find_first_of("?&#", at + 1))
        if (url.substr(at + 1).starts_with(wanted)) {
            auto value = url.substr(at + 1 + wanted.size());
            return std::string(value.substr(0, value.find('&')));
        }
    return {};
}

std::string GetFileType(std::string_view url) {
    if (IsFile(url)) return Address::OfTour(url).Ending();
    auto endingOf = [](std::string_view name) {
        size_t dot = name.rfind('.');
        return dot == name.npos ? std::string() : LowerAscii(name.substr(dot + 1));
    };
    // A file may be called "100%#1.jpg".
    std::string ending = endingOf(url.substr(0, url.find_first_of("?#"))), whole = endingOf(url);
    return ending.empty() && FileKinds::IsKnown(whole) ? whole : ending;
}

bool LocalFileMissing(std::string_view url) {
    std::string plain = WithSlashes(url);
    if (plain.empty() || (!plain.starts_with("file:") && plain.find("://") != std::string::npos)) return false;
    std::error_code problem;
    return !std::filesystem::exists(FindLocalFile(FilePath(plain)), problem) && !problem;
}

bool IsPathAllowed(std::string_view path, std::string_view basePath) {
    std::error_code problem;
    Path base = std::filesystem::weakly_canonical(Path(basePath) / "", problem);
    if (problem || basePath.empty()) return false;
    Path wanted = std::filesystem::weakly_canonical(base / path, problem);
    if (problem) return false;
    auto [endOfBase, rest] = std::mismatch(base.begin(), base.end(), wanted.begin(), wanted.end());
    return endOfBase == base.end() || endOfBase->empty();
}

std::string RemoveInvalidFileNameChars(std::string_view name) {
    std::string plain(name);
    std::erase_if(plain, [](char letter) { return letter == '/' || letter == '\0'; });
    return plain == "." || plain == ".." ? std::string() : plain;
}

std::string RemoveBOM(std::string_view text) {
    for (auto next = WithoutBom(text); next.size() < text.size(); next = WithoutBom(text)) text = next;
    return std::string(Trim(text));
}

} // namespace lumora
