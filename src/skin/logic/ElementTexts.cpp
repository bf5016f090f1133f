#include "skin/logic/ElementTexts.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "skin/elements/SkinElement.h"
#include "skin/elements/SkinElementClone.h"
#include "skin/logic/HotspotVariables.h"
#include "state/skin/SkinPlaceholders.h"

namespace lumora {

namespace {

const std::string* OwnPlaceholder(const SkinElement& element, std::string_view token) {
    if (auto* value = element.parentClone ? element.parentClone->placeHolders.Find(token) : nullptr) return value;
    auto& owner = element.parentHotspot ? element.parentHotspot : element.parentMarker;
    if (!owner || !owner->hotspot) return nullptr;
    if (token.starts_with("$(*"))
        if (auto* variable = HotspotVariables::Find(element, token.substr(3, token.size() - 4)))
            return &variable->SealedValue();
    return owner->hotspot->placeholders.Find(token);
}

} // namespace

std::string FormatPlaceholders(std::string_view text, const SkinElement& element) {
    return Unseal(FormatSealed(text, element));
}

std::string FormatSealed(std::string_view text, const SkinElement& element) {
    return SkinPlaceholders::FormatSealed(text, [&](std::string_view token) { return OwnPlaceholder(element, token); });
}

} // namespace lumora
