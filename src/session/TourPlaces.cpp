#include "session/TourPlaces.h"

#include "engine/base/Files.h"
#include "engine/net/Http.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"

namespace lumora {

static constexpr std::string_view bundled = "stream://";

static std::string BundledFolder() { return (Folders::Assets() / "tours" / "").string(); }

std::string SharedAddress(std::string_view address) {
    if (IsWebAddress(address)) return WithoutCredentials(address);
    std::string path = GetLocalUrl(address), folder = BundledFolder();
    if (path.starts_with(folder)) return std::string(bundled) + path.substr(folder.size());
    std::string shared = GetUniversalUrl(address);
    return shared.starts_with("storage") ? shared : std::string();
}

std::string SharedTourAddress(std::string_view address) {
    if (std::string shared = SharedAddress(address); !shared.empty() || address.empty()) return shared;
    Path file = GetLocalUrl(address);
    return "storage://" + (file.parent_path().filename() / file.filename()).string();
}

std::string OwnAddress(std::string_view shared) {
    if (shared.starts_with(bundled))
        return FullUrl(AppInfo::filePrefix + BundledFolder() + std::string(shared.substr(bundled.size())),
                       AppInfo::filePrefix + BundledFolder());
    return FullUrl(shared, AppInfo::filePrefix + StorageManager::internalStoragePath);
}

} // namespace lumora
