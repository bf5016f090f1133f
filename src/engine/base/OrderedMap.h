/*
 * Keeps the entries in a vector, which gives the order, and beside it a hash map from key to index
 * for the search. Both must hold the same keys, so adding and removing touch both, and a key must
 * not be altered through the iterators.
 */
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

namespace lumora {

/// Texts to values, in the order in which the keys were first set.
template <class T> class OrderedMap {
public:
    using Entry = std::pair<std::string, T>;

    OrderedMap() = default;
    // A key given twice keeps its first place but takes the last value.
    OrderedMap(std::initializer_list<Entry> entries) {
        for (auto& entry : entries) (*this)[entry.first] = entry.second;
    }

    // Adds a default value for a missing key. A new entry may move the vector's storage, so
    // references and pointers from earlier calls hold only until then.
    T& operator[](std::string_view key) {
        if (T* found = Find(key)) return *found;
        places.emplace(std::string(key), entries.size());
        entries.emplace_back(std::string(key), T{});
        return entries.back().second;
    }
    T* Find(std::string_view key) {
        auto place = places.find(key);
        return place == places.end() ? nullptr : &entries[place->second].second;
    }
    const T* Find(std::string_view key) const { return const_cast<OrderedMap*>(this)->Find(key); }
    bool Has(std::string_view key) const { return Find(key) != nullptr; }
    /// Moves all later entries up, which takes time in a large map.
    bool Remove(std::string_view key) {
        auto place = places.find(key);
        if (place == places.end()) return false;
        size_t index = place->second;
        places.erase(place);
        entries.erase(entries.begin() + index);
        // Closes the gap in the indices: with a, b, c at 0, 1, 2, removing b sets c from 2 to 1.
        for (auto& other : places)
            if (other.second > index) other.second--;
        return true;
    }
    void Clear() {
        entries.clear();
        places.clear();
    }
    size_t Size() const { return entries.size(); }
    bool Empty() const { return entries.empty(); }
    auto begin() { return entries.begin(); }
    auto end() { return entries.end(); }
    auto begin() const { return entries.begin(); }
    auto end() const { return entries.end(); }

private:
    // Lets `places` be searched by string_view without building a string.
    struct Hash {
        using is_transparent = void;
        size_t operator()(std::string_view text) const { return std::hash<std::string_view>{}(text); }
    };
    std::vector<Entry> entries;
    std::unordered_map<std::string, size_t, Hash, std::equal_to<>> places;
};

} // namespace lumora
