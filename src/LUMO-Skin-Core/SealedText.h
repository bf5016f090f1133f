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
/// Seals a text that only the viewer may read. Whatever decides or sends finds an empty text in its place.
std::string SealForViewer(std::string_view text);
bool HasSeal(std::string_view text);

using SealOpener = std::function<std::string(std::string_view)>;
/// The text with its sealed parts as they were typed, or as `typed` changes them. Parts that only the viewer may read
/// are left out, unless `forViewer` says how they are shown.
std::string Unseal(std::string_view text, const SealOpener& typed = {}, const SealOpener& forViewer = {});

/// The whole text, for what stays on this device.
std::string UnsealAll(std::string_view text);
/// An opener for rich text, so that typed text can't open a tag.
std::string AsPlainLetters(std::string_view typed);
/// Puts invisible signs around a text that only the viewer may read: by them HasMark knows an address that holds one,
/// such as that of a link in the text.
std::string Marked(std::string_view forViewer);
bool HasMark(std::string_view text);
/// For an address: the signs stand in place of what only the viewer may read.
std::string UnsealAddress(std::string_view text, const SealOpener& typed = {});

} // namespace lumora
