#pragma once

#include <optional>
#include <string>

namespace lumora {

/// The user's decision about stored data, in a file that outlives a new installation where the device allows it. Each
/// edition has its own decision in it, since they may be of different companies, and each device: the file lies among
/// the tours, which people copy to other devices, or share between them.
class ConsentFileStore {
public:
    static constexpr const char* FileName = "consent.json";

    struct ConsentRecord {
        bool granted = false;
        /// The version of the policy that the user was shown.
        int policyVersion = 0;
        std::string timestampUtc;
        /// The name of the edition that has asked.
        std::string edition;
    };

    /// None without a file. When only other editions or devices have asked, the record is empty, so that its policy is
    /// older than any.
    static std::optional<ConsentRecord> TryLoad();
    /// False when the file could not be written. The decision is still kept for the next start.
    static bool Save(bool granted, int policyVersion);
};

} // namespace lumora
