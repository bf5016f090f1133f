#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Names from an archive that doesn't say how their letters are written, in UTF-8. Windows writes them in the code page
/// of whoever packs: it is the one in which most of their words stand in `texts`, which are the archive's own. Empty
/// where this system knows none of the code pages.
std::vector<std::string> DecodeNamesInZip(const std::vector<std::string>& names, std::string_view texts);

} // namespace lumora
