/*
 * Loads pictures, sounds and other files by address, from the cache folder when a usable copy is
 * there and from the network otherwise. LoadAsset joins equal requests into one Load and starts
 * Serve, which runs FetchAsset and hands the same result to all askers. FetchAsset chooses between
 * OpenKeptFile and DownloadAsset, and both fill the one FileRequest that lives in Serve. The map
 * and the routine hold a Load only weakly: the answers keep it alive, and its destructor stops the
 * routine.
 */
#include "content/CacheManager.h"

#include "content/InternetManager.h"
#include "engine/base/Digests.h"
#include "engine/base/DiscardedFolders.h"
#include "engine/base/Log.h"
#include "engine/base/Workers.h"
#include "engine/net/Http.h"
#include "engine/scene/Object.h"
#include "engine/sound/SoundClip.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/FileKinds.h"

#include <fmt/format.h>

namespace lumora {

struct CacheManager::Load {
    std::vector<Pending<FileRequest>::Giver> askers;
    RoutineHandle routine;
    ~Load() { routine.Stop(); }
};

namespace {

enum class AssetKind { Picture, Sound, Other };

/// The address's ending, if it looks like one. Where an address has no ending, the end of the server's name stands
/// there.
std::string PlainEnding(const Address& address) {
    std::string ending = address.Ending();
    // At most five letters or digits pass: jpeg is kept, while an ending of six characters or one
    // with a hyphen gives an empty string.
    bool plain = ending.size() <= 5 && std::ranges::all_of(ending, [](unsigned char c) { return std::isalnum(c); });
    return plain ? ending : std::string();
}

AssetKind AssetKindOf(const Address& address, const CacheOptions& options) {
    // A kind set in the options wins over the ending. PlainFile becomes Other, so even a .png is
    // then only stored and not decoded.
    if (options.kind != CacheOptions::Kind::ByEnding)
        return options.kind == CacheOptions::Kind::Picture ? AssetKind::Picture : AssetKind::Other;
    std::string ending = PlainEnding(address);
    if (FileKinds::Is(FileKinds::imageFormats, ending)) return AssetKind::Picture;
    return FileKinds::Is(FileKinds::audioFormats, ending) ? AssetKind::Sound : AssetKind::Other;
}

/// The cache file for an address; empty for a name that leads out of the folder.
std::string CacheFileOf(const Address& address, const CacheOptions& options) {
    std::string ending = PlainEnding(address), name = options.fixedCachePath;
    if (name.empty())
        return CacheManager::CacheDirectory() + Sha256(address.Text()) + (ending.empty() ? "" : "." + ending);
    // Normalising comes first, to resolve the dots: a/../b.png becomes b.png in the cache, while
    // ../b.png lands outside and gives an empty string.
    std::string file = (Path(CacheManager::CacheDirectory()) / name).lexically_normal().string();
    return IsPathAllowed(file, CacheManager::CacheDirectory()) ? file : std::string();
}

bool IsStale(const std::string& file, std::chrono::hours freshFor) {
    std::error_code problem;
    auto saved = std::filesystem::last_write_time(file, problem);
    // With freshFor at 24, a file saved 25 hours ago is stale and one saved 23 hours ago is not. A
    // missing file sets problem and is not stale, so FetchAsset tries it, finds nothing and
    // downloads.
    return !problem && freshFor.count() > 0 && std::filesystem::file_time_type::clock::now() - saved > freshFor;
}

Routine OpenSound(FileRequest& request, Address address) {
    auto [opened, giver] = Pending<Failure>::Create();
    auto clip = std::make_shared<SoundClip>(MediaSource{address}.Prepared(), giver);
    request.errorMessage = co_await opened;
    request.loaded = !request.errorMessage;
    if (request.loaded) request.loadedAsset = clip;
}

/// `bytes` runs on a worker, and throws when there is no picture.
Routine OpenPicture(FileRequest& request, std::function<std::string()> bytes) {
    auto image = co_await Workers::Run([bytes](std::stop_token) { return DecodeImage(bytes()); });
    request.errorMessage = image.error;
    request.loaded = bool(image);
    if (request.loaded) request.loadedAsset = Texture::Create(*image);
}

Routine OpenKeptFile(FileRequest& request, std::string file, AssetKind kind) {
    std::error_code problem;
    if (!std::filesystem::is_regular_file(file, problem)) {
        request.errorMessage = {Failure::Kind::Missing};
    } else if (kind == AssetKind::Sound) {
        co_await OpenSound(request, request.url.ServedAt(AppInfo::filePrefix + file));
    } else if (kind == AssetKind::Picture) {
        co_await OpenPicture(request, [file] {
            Failure error;
            auto bytes = ReadFile(file, &error);
            return bytes ? std::move(*bytes) : throw Failed(error);
        });
    } else {
        // For other kinds it is enough that the file is there: it is not read, and loadedAsset
        // stays empty.
        request.loaded = true;
    }
    if (request.loaded) request.cachedFilePath = file;
}

/// Saves a file only after it was opened: a server's error page never takes the place of a good file.
Routine DownloadAsset(FileRequest& request, std::string file, AssetKind kind) {
    // A sound that is not to be kept is opened straight from its address, with no download
    // beforehand.
    if (kind == AssetKind::Sound && file.empty()) co_return co_await OpenSound(request, request.url);
    HttpRequest asked{.address = request.url};
    if (kind == AssetKind::Other && !file.empty()) asked.intoFile = file;
    HttpResponse response = co_await Http::Send(asked);
    // A 206 with partial content is refused too, though the request itself went well.
    if (!response.Ok() || response.status != 200) {
        request.errorMessage =
            response.Ok() ? Failure{Failure::Kind::BrokenOff, "the server sent only a part"} : response.error;
        co_return;
    }
    if (asked.intoFile) co_return co_await OpenKeptFile(request, file, kind);

    auto body = std::make_shared<const std::string>(std::move(response.body));
    if (kind == AssetKind::Picture) co_await OpenPicture(request, [body] { return *body; });
    if (kind == AssetKind::Other) request.loaded = true;
    if (file.empty() || (kind == AssetKind::Picture && !request.loaded)) co_return;

    // Only a decoded picture or a sound gets here. A failed save is just logged: the asset can
    // still load, with cachedFilePath left empty.
    auto saved = co_await Workers::Run([file, body](std::stop_token) {
        Failure error;
        return WriteFile(file, *body, &error) ? true : throw Failed(error);
    });
    if (!saved) Log::Info("[CacheManager] {}", saved.error);
    if (kind == AssetKind::Sound)
        co_await OpenSound(request, saved ? request.url.ServedAt(AppInfo::filePrefix + file) : request.url);
    std::error_code problem;
    // Only a sound can still be unloaded here. Its file goes, so that a later request does not
    // find a copy that cannot be opened.
    if (saved && !request.loaded) std::filesystem::remove(file, problem);
    if (saved && request.loaded) request.cachedFilePath = file;
}

Routine FetchAsset(FileRequest& request, CacheOptions options) {
    AssetKind kind = AssetKindOf(request.url, options);
    // A local file is opened in place, and the routine ends before the removal below, which is
    // meant for cached copies only.
    if (request.url.OnDisk()) co_return co_await OpenKeptFile(request, request.url.File().string(), kind);

    std::string file = CacheFileOf(request.url, options);
    if (file.empty()) {
        request.errorMessage = {Failure::Kind::OutsideFolder, "its name leaves the cache"};
        co_return;
    }
    // Without internet nobody waits for a newer file that was not asked for.
    bool mayRenew = !InternetManager::IsOutOfReach(request.url.Text());
    bool wantsNew = options.preferDownload || (mayRenew && IsStale(file, options.freshFor));
    if (!wantsNew) {
        co_await OpenKeptFile(request, file, kind);
        if (request.loaded) co_return;
        std::error_code problem;
        std::filesystem::remove(file, problem);
    }

    co_await DownloadAsset(request, options.saveToCache ? file : "", kind);
    if (request.loaded || !wantsNew) co_return;
    Failure reason = request.errorMessage;
    co_await OpenKeptFile(request, file, kind);
    // Keeps the reason of the failed download instead of the kept file's own error. Serve clears
    // it if the kept file did load.
    request.errorMessage = reason;
}

} // namespace

Pending<FileRequest> CacheManager::LoadAsset(const Address& address, const CacheOptions& options) {
    CacheManager& self = Instance() ? *Instance() : Object::Create("CacheManager").Add<CacheManager>();
    std::erase_if(self.loads, [](auto& entry) { return entry.second.expired(); });
    // The options are part of the key, since they change what is done: the same address with and
    // without saveToCache makes two loads.
    std::string key = fmt::format("{} {} {} {} {}\n{}", options.preferDownload, options.saveToCache,
                                  options.freshFor.count(), int(options.kind), options.fixedCachePath, address.Key());
    auto load = self.loads[key].lock();
    bool isFirst = !load;
    if (isFirst) self.loads[key] = load = std::make_shared<Load>();
    // The empty function captures load, which ties the life of the Load to the answer.
    auto [pending, giver] = Pending<FileRequest>::Create([load] {});
    load->askers.push_back(giver);
    if (isFirst) load->routine = self.StartRoutine(self.Serve(key, load, address, options));
    return pending;
}

Routine CacheManager::Serve(std::string key, std::weak_ptr<Load> load, Address address, CacheOptions options) {
    FileRequest request{.url = std::move(address)};
    co_await FetchAsset(request, std::move(options));
    request.error = !request.loaded;
    if (request.loaded) request.errorMessage = {};
    // Leaves the map before the answers go out, so that someone who asks again on getting an
    // answer starts a new load instead of joining this finished one.
    loads.erase(key);
    if (auto wanted = load.lock())
        for (auto& asker : wanted->askers) asker.Give(request);
}

std::string CacheManager::CacheDirectory() { return (Folders::Data() / "Cache" / "").string(); }

bool CacheManager::CacheFileExists(std::string_view partialPath) {
    std::error_code problem;
    return IsPathAllowed(partialPath, CacheDirectory()) &&
           std::filesystem::is_regular_file(Path(CacheDirectory()) / partialPath, problem);
}

void CacheManager::ClearCache() {
    // CacheDirectory() ends in a slash, so parent_path() only strips that: Cache/ becomes Cache,
    // and the folder itself is discarded, not the one above it.
    std::string problem = DiscardedFolders::Discard(Path(CacheDirectory()).parent_path());
    if (!problem.empty()) return Log::Error("[CacheManager ClearCache] {}", problem);
    std::error_code ignored;
    std::filesystem::create_directories(CacheDirectory(), ignored);
}

} // namespace lumora
