#pragma once

#include "engine/ui/Widgets.h"

#include <string_view>

namespace lumora {

/// Gives the parts of an interface object, and of all below it, the edition's colours. The kind of item ("Hotspot",
/// "Poly", "Normal", "Arrow", "Button", "Toggle", "QuestionToggle", "QuestionButton") and the beginning of a part's
/// name decide: UI- icon, UT- text, US- shadow, UL- loading ring, UV- visited mark, BU- and BD- a button's ground, ID-
/// and SD- its disabled icon and ground.
void SetCustomColors(Object& root, std::string_view itemType, bool highlight = false);

/// Gives every button at or below the object these colours.
void SetButtonColors(Object& root, const StateColours& colours);

} // namespace lumora
