#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace lumora {

/// The values of an element in a tour: texts by key, in the order of the file. Keys without a value are left out.
/// Readers with defaults are in RecordValues.h.
class Record {
public:
    const std::string* Find(std::string_view key) const {
        for (auto& entry : entries)
            if (entry.first == key) return &entry.second;
        return nullptr;
    }
    bool Has(std::string_view key) const { return Find(key) != nullptr; }
    /// Empty when missing.
    const std::string& operator[](std::string_view key) const {
        static const std::string none;
        auto* found = Find(key);
        return found ? *found : none;
    }
    void Set(std::string_view key, std::string value) {
        for (auto& entry : entries)
            if (entry.first == key) {
                entry.second = std::move(value);
                return;
            }
        entries.emplace_back(key, std::move(value));
    }
    void Remove(std::string_view key) {
        std::erase_if(entries, [&](auto& entry) { return entry.first == key; });
    }
    bool Empty() const { return entries.empty(); }
    size_t Size() const { return entries.size(); }
    void Clear() { entries.clear(); }
    void Reserve(size_t count) { entries.reserve(count); }
    auto begin() const { return entries.begin(); }
    auto end() const { return entries.end(); }

private:
    std::vector<std::pair<std::string, std::string>> entries;
};

} // namespace lumora
