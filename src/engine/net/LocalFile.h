#pragma once

#include "engine/base/Files.h"

#include <functional>
#include <string_view>

namespace lumora {

/// The file or folder that a tour means by this path. Tours are made on systems that ignore letter case and write an
/// accent as a letter of its own, and for browsers that take "\" for "/", decode escapes, and cut a query or fragment
/// off. A file with just the written name comes first. Without any such file the path is returned as it is. Any thread.
Path FindLocalFile(std::string_view path);
/// A file's name with accents as one letter with theirs: some systems write the two apart, and mean the same file.
std::string WithJoinedAccents(std::string_view name);
/// Called where a path was found only in other letters than the written ones, as no web server would find it. Any
/// thread.
inline std::function<void(const Path& written, const Path& found)> onOtherSpelling;

} // namespace lumora
