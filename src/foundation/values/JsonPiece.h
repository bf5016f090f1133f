#pragma once

#include "engine/base/Json.h"

namespace lumora {

/// Reads JSON that is a piece of a text which somebody wrote by hand. As nobody could count its lines and columns
/// there, `error` names the member before the fault.
std::optional<Json> ParseJsonPiece(std::string_view text, std::string* error);

} // namespace lumora
