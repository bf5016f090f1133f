#include "state/tour/ComingTours.h"

#include <algorithm>

namespace lumora {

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

} // namespace lumora
