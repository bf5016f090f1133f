#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace lumora {

// What a viewer types or a page sends is data. Sealed, it is one word that means nothing to scripts, placeholders or
// markup. It stays so while it is copied and joined to other texts, and is opened where it is shown or compared.

/// Whoever takes a text from outside seals it before writing it into a variable.
std::string Seal(std::string_view text);
bool HasSeal(std::string_view text);
/// With all sealed parts as they were typed, or as `escape` makes them.
std::string Unseal(std::string_view text, const std::function<std::string(std::string_view)>& escape = {});
/// An `escape` for rich text: what a viewer typed opens no tag.
std::string AsPlainLetters(std::string_view typed);

} // namespace lumora
