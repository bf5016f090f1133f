#include "state/tour/ComingTours.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Texts.h"
#include "engine/net/LocalFile.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/storage/Addresses.h"
#include "foundation/storage/StorageManager.h"

#include <algorithm>

namespace lumora {

namespace {

/// Links may name a folder with escapes, in other letter case, or with accents apart.
std::string KeyOf(const std::string& folder) { return "TourMoved_" + Lower(WithJoinedAccents(UnescapeUrl(folder))); }

/// The folder for packages' tours in which this address lies, with its last "/"; empty: in none.
std::string ToursAround(const std::string& address) {
    for (const std::string& content : {StorageManager::internalStoragePath, StorageManager::externalStoragePath}) {
        std::string tours = fmt::format("{}{}{}", AppInfo::filePrefix, content, ComingTours::packaged);
        if (!content.empty() && address.starts_with(tours)) return tours;
    }
    return {};
}

} // namespace

bool ComingTours::Has(const Path& tour) {
    if (folders.empty()) return false;
    std::error_code ignored;
    Path real = std::filesystem::weakly_canonical(tour, ignored);
    return std::ranges::any_of(folders, [&](const Path& folder) {
        return std::mismatch(folder.begin(), folder.end(), real.begin(), real.end()).first == folder.end();
    });
}

Routine ComingTours::Await(Path tour) {
    if (!Has(tour)) co_return;
    struct Waiting {
        explicit Waiting(Path place) : tour(std::move(place)) { awaited = tour; }
        Waiting(const Waiting&) = delete;
        ~Waiting() {
            if (awaited == tour) awaited.clear();
        }
        const Path tour;
    } waiting(tour);
    co_await Until([tour] { return awaited != tour || !Has(tour); });
}

void ComingTours::NoteFolder(const std::string& before, const std::string& now) {
    KeyValueStore& store = KeyValueStore::Get();
    // Nothing leads on from where a tour stands: otherwise a name that comes back would close a circle.
    store.Remove(KeyOf(now));
    if (!before.empty() && KeyOf(before) != KeyOf(now)) store.SetText(KeyOf(before), now);
}

std::string ComingTours::LatestPlace(const std::string& address) {
    std::string tours = ToursAround(address);
    if (tours.empty()) return address;
    size_t end = std::min(address.find('/', tours.size()), address.size());
    std::string folder = address.substr(tours.size(), end - tours.size());
    while (LocalFileMissing(tours + folder)) {
        auto next = KeyValueStore::Get().GetText(KeyOf(folder));
        if (!next) return address;
        folder = *next;
    }
    return tours + folder + address.substr(end);
}

} // namespace lumora
