#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The headsets that the guide has entered by hand, because they are not found in the network.
class ManualHeadsetStorage {
public:
    struct ManualHeadsetEntry {
        std::string name, ip;
        int port = 0;
        std::string GetUniqueId() const;
    };
    /// Renames the entry with this address and port, if there is one.
    static void Add(const ManualHeadsetEntry& entry);
    static bool Remove(std::string_view uniqueId);
    static std::vector<ManualHeadsetEntry> GetAll();

    /// The address when the text consists of four numbers from 0 to 255 with points between them, in the usual way of
    /// writing; none for any other text.
    static std::optional<std::string> ValidAddress(std::string_view typed);
};

} // namespace lumora
