#pragma once

#include "engine/base/Workers.h"

#include <string>

namespace lumora {

/// Checks names and passwords against the accounts in the file that AppSettings::accounts names. Without such a file
/// nobody can sign in.
class CredentialCheck {
public:
    /// Whether there is any account.
    static bool Configured();
    /// Runs on a worker, because hashing is slow on purpose. An unknown name takes as long as a known one.
    static Pending<JobResult<bool>> Accepts(std::string name, std::string password);
};

} // namespace lumora
