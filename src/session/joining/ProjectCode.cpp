#include "session/joining/ProjectCode.h"

#include "engine/base/Digests.h"
#include "foundation/edition/Customization.h"

#include <fmt/format.h>

#include <algorithm>

namespace lumora {

static const std::string& Own() { return Customization::Get().appSettings.projectCode; }

bool ProjectCode::IsPublic() {
    constexpr std::string_view known[] = {"Undefined", "Lumora", "Brightvault"};
    return Own().empty() || std::ranges::find(known, Own()) != std::end(known);
}

std::string ProjectCode::Told() { return IsPublic() ? Own() : std::string(); }

std::string ProjectCode::NewNumber() {
    std::string number;
    for (char byte : RandomBytes(numberLength / 2)) number += fmt::format("{:02x}", uint8_t(byte));
    return number;
}

std::string ProjectCode::Prove(Purpose purpose, std::string_view about) {
    return HmacSha256(Own(), fmt::format("{} {}", int(purpose), about));
}

bool ProjectCode::IsKnownTo(std::string_view shown, Purpose purpose, std::string_view about) {
    if (IsPublic() || shown == Own()) return shown == Own();
    // Both are hashed again, since the time that a comparison takes would tell how much of a wrong hash is right.
    return Prove(purpose, shown) == Prove(purpose, Prove(purpose, about));
}

} // namespace lumora
