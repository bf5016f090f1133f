#pragma once

#include "engine/scene/Object.h"

#include <string_view>
#include <vector>

namespace lumora {

class SkinElement;

/// The elements that an action or a script means. "_self" and "$self" are the source; "*" stands for one or more
/// letters and "?" for one. Within a hotspot, a plain id means that hotspot's own copy if there is one.
std::vector<Ref<SkinElement>> GetSkinElementsById(SkinElement* source, std::string_view id);
/// A single element with this id: below the source if there is one, else in its clone, else the first. Null when there
/// is none.
SkinElement* GetSkinElementById(SkinElement& source, std::string_view id);

} // namespace lumora
