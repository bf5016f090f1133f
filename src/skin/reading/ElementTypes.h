#pragma once

#include <string_view>

namespace lumora {

class SkinElement;
class SkinElementSubComponent;

/// Gives the element the component of this type; null for a type that has none. The skin's author is told of one that
/// is not known.
SkinElementSubComponent* AddTypeComponent(SkinElement& element, std::string_view type);

} // namespace lumora
