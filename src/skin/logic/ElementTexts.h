#pragma once

#include <string>
#include <string_view>

namespace lumora {

class SkinElement;

/// The text with its placeholders filled in as they hold for this element: those of its clone first, then those of its
/// hotspot or marker, then the tour's.
std::string FormatPlaceholders(std::string_view text, const SkinElement& element);
/// The same for a text that may be run, stored or read as markup: what came from outside stays sealed (SealedText.h).
std::string FormatSealed(std::string_view text, const SkinElement& element);

} // namespace lumora
