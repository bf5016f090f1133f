#pragma once

#include <pango/pango.h>

#include <string_view>

namespace lumora {

/// Where a word is wider than its line, it is broken without a hyphen, unless its author has put a soft one there: a
/// hyphen would falsify an address or a name.
void AddOnlyAuthorsHyphens(PangoAttrList& attributes, std::string_view text);

} // namespace lumora
