#pragma once

#include "engine/base/Files.h"

#include <unistd.h>

#include <stdexcept>

namespace lumora {

/// While it exists, the program is a user who may neither read nor change what others have kept to themselves: root
/// may do everything.
class OtherUser {
public:
    OtherUser() {
        constexpr uid_t nobody = 65534;
        if (user == 0 && seteuid(nobody) != 0) throw std::runtime_error("root can't become nobody");
    }
    OtherUser(const OtherUser&) = delete;
    ~OtherUser() {
        if (user == 0 && seteuid(user) != 0) std::abort();
    }

private:
    const uid_t user = geteuid();
};

} // namespace lumora
