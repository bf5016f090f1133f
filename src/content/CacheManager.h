#pragma once

#include "engine/graphics/Texture.h"
#include "engine/net/Address.h"
#include "engine/scene/Component.h"

#include <chrono>
#include <map>
#include <variant>

namespace lumora {

class SoundClip;

/// The result for a file that was asked for.
struct FileRequest {
    Address url;
    bool loaded = false, error = false;
    Failure errorMessage;
    /// The file's path on this device; empty when it was not saved.
    std::string cachedFilePath;
    /// The asset, by the ending of the file's name; empty for other kinds of file.
    std::variant<std::monostate, TexturePtr, std::shared_ptr<SoundClip>> loadedAsset;
};

struct CacheOptions {
    /// The path within the cache's folder, instead of a name that is made from the address.
    std::string fixedCachePath;
    /// On: the kept file is used only when the download fails.
    bool preferDownload = false;
    bool saveToCache = true;
    /// A kept file that is older is downloaded again, as with `preferDownload`; 0: no file is too old.
    std::chrono::hours freshFor{0};
    /// The kind of a file whose address has no fitting ending.
    enum class Kind { ByEnding, Picture, PlainFile } kind = Kind::ByEnding;
};

/// Keeps files from the web by their address, for the next time and for when there is no network. The cache never
/// shrinks by itself.
class CacheManager : public Component, public Singleton<CacheManager> {
public:
    /// A local address is read where it is. Equal requests at the same time share one download, which ends when all
    /// have dropped their answer.
    static Pending<FileRequest> LoadAsset(const Address& address, const CacheOptions& options = {});

    /// The folder, with its last "/".
    static std::string CacheDirectory();
    static bool CacheFileExists(std::string_view partialPath);
    static void ClearCache();

    void Awake() override { Claim(*this); }

private:
    struct Load;
    Routine Serve(std::string key, std::weak_ptr<Load> load, Address address, CacheOptions options);

    std::map<std::string, std::weak_ptr<Load>> loads;
};

} // namespace lumora
