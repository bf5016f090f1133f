#pragma once

#include <string_view>

namespace lumora {

class SkinElement;
class SkinElementSubComponent;

/// Gives the element the component of this type; null for a type that has none, or is not known.
SkinElementSubComponent* AddTypeComponent(SkinElement& element, std::string_view type);

} // namespace lumora
