#pragma once

#include <optional>
#include <string>

namespace lumora {

/// The user's decision about stored data. It stands in the edition's store, which stays when the edition gets another
/// folder for tours, and in a file there, which outlives a new installation where the device allows it: the newer one
/// counts. Each edition has its own decision in the file, since they may be of different companies, and each device:
/// people copy their tours to other devices, or share them.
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
        /// What the program was called at the first decision: the edition's server knows the device by it.
        std::string appName;
    };

    /// None when this edition's user has decided nothing on this device. Brings both places up to date.
    static std::optional<ConsentRecord> TryLoad();
    /// False when the file could not be written. The decision is still kept for the next start.
    static bool Save(bool granted, int policyVersion);
};

} // namespace lumora
