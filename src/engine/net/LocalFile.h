#pragma once

#include "engine/base/Files.h"

#include <string_view>

namespace lumora {

/// The file or folder that a tour means by this path. Tours are made on systems that ignore letter case and write an
/// accent as a letter of its own, and for browsers that take "\" for "/", decode escapes, and cut a query or fragment
/// off. A file with just the written name comes first. Without any such file the path is returned as it is. Any thread.
Path FindLocalFile(std::string_view path);

} // namespace lumora
