#pragma once

#include "engine/base/Workers.h"

#include <string>

namespace lumora {

/// Who may sign in: the accounts that AppSettings::accounts names. Nobody else gets in, also where it names none.
class CredentialCheck {
public:
    /// Whether there is anybody who could sign in.
    static bool Configured();
    /// On a worker: it takes long on purpose, also for a name that nobody has.
    static Pending<JobResult<bool>> Accepts(std::string name, std::string password);
};

} // namespace lumora
