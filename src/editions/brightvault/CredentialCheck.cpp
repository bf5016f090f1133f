#include "editions/brightvault/CredentialCheck.h"

#include "engine/base/Digests.h"
#include "engine/base/Texts.h"
#include "foundation/edition/Customization.h"

#include <map>

namespace lumora {

/// Password hashes by user name. A name may hold blanks, a hash never does.
static std::map<std::string, std::string> ReadAccounts() {
    std::map<std::string, std::string> accounts;
    std::string_view rest = Customization::Get().appSettings.accounts;
    for (size_t colon; (colon = rest.find(':')) != rest.npos;) {
        size_t end = std::min(rest.find_first_of(" \t\r\n", colon), rest.size());
        std::string name(Trim(rest.substr(0, colon)));
        std::string hash(rest.substr(colon + 1, end - colon - 1));
        if (!name.empty() && !hash.empty()) accounts[name] = hash;
        rest.remove_prefix(end);
    }
    return accounts;
}

bool CredentialCheck::Configured() { return !ReadAccounts().empty(); }

Pending<JobResult<bool>> CredentialCheck::Accepts(std::string name, std::string password) {
    return Workers::Run([name, password, accounts = ReadAccounts()](auto) {
        if (accounts.empty()) return false;
        auto known = accounts.find(name);
        // An unknown name is checked against a hash too: otherwise the shorter time would tell which names exist.
        const std::string& hash = known == accounts.end() ? accounts.begin()->second : known->second;
        return FitsHash(password, hash) && known != accounts.end();
    });
}

} // namespace lumora
