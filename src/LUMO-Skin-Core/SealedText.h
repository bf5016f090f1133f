#pragma once

#include <functional>
#include <string>
#include <string_view>

namespace lumora {

// Text that a viewer types or a page sends is data, never commands. Sealed, such a text is one word that means nothing
// to scripts, placeholders or markup. It stays sealed while it is copied and joined to other texts, and is opened where
// it is shown or compared.

/// Seals a text from outside. Do this before writing the text into a variable.
std::string Seal(std::string_view text);
bool HasSeal(std::string_view text);
/// The text with its sealed parts as they were typed, or as `escape` changes them.
std::string Unseal(std::string_view text, const std::function<std::string(std::string_view)>& escape = {});
/// An `escape` for rich text, so that typed text can't open a tag.
std::string AsPlainLetters(std::string_view typed);

} // namespace lumora
