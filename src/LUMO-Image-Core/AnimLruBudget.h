#pragma once

#include <algorithm>
#include <list>
#include <optional>
#include <string>

namespace lumora {

/// Keeps things up to this many bytes in all: the oldest ones go first, the newest one never.
template <class T> class AnimLruBudget {
public:
    explicit AnimLruBudget(size_t budget) : budget(budget) {}

    void Admit(std::string key, T thing, size_t bytes) {
        Take(key);
        entries.push_front({std::move(key), std::move(thing), bytes});
        for (used += bytes; used > budget && entries.size() > 1; entries.pop_back()) used -= entries.back().bytes;
    }
    /// Returns a thing that is no longer kept then.
    std::optional<T> Take(const std::string& key) {
        auto found = std::ranges::find(entries, key, &Entry::key);
        if (found == entries.end()) return {};
        T thing = std::move(found->thing);
        used -= found->bytes;
        entries.erase(found);
        return thing;
    }
    void Clear() { *this = AnimLruBudget(budget); }

private:
    struct Entry {
        std::string key;
        T thing;
        size_t bytes;
    };
    std::list<Entry> entries;
    size_t budget, used = 0;
};

} // namespace lumora
