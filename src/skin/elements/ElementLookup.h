#pragma once

#include "engine/scene/Object.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace lumora {

class SkinElement;

/// The elements that an action or a script means. "_self" and "$self" are the source; "*" stands for one or more
/// letters and "?" for one. Of elements with the same id, a plain id means the source's nearest relatives.
std::vector<Ref<SkinElement>> GetSkinElementsById(SkinElement* source, std::string_view id);
/// The first of them, or null. An element that has the same id as its source is preferred to the source.
SkinElement* GetSkinElementById(SkinElement& source, std::string_view id);

/// The number of objects that both stand in, counted from the skin's canvas. 0 where they have different canvases.
int Kinship(const SkinElement& source, const Object& other);
/// Ids repeat in clones, hotspots and copied pop-ups. An author means what is near the element that acts: below it,
/// then beside it, in its clone or its pop-up, and only then anywhere in the skin.
template <class T> void KeepNearest(const SkinElement& source, std::vector<Ref<T>>& named) {
    if (named.size() < 2) return;
    std::vector<int> kinship;
    for (auto& one : named) kinship.push_back(one ? Kinship(source, one->GetObject()) : -1);
    int nearest = std::ranges::max(kinship);
    size_t at = 0;
    std::erase_if(named, [&](auto&) { return kinship[at++] != nearest; });
}

} // namespace lumora
