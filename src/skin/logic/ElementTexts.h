#pragma once

#include <string>
#include <string_view>

namespace lumora {

class SkinElement;

/// The text with its placeholders filled in for this element: those of its clone first, then those of its hotspot or
/// marker, then the tour's.
std::string FormatPlaceholders(std::string_view text, const SkinElement& element);
/// For a text that will be run, stored or read as markup: parts from outside stay sealed (SealedText.h).
std::string FormatSealed(std::string_view text, const SkinElement& element);

} // namespace lumora
