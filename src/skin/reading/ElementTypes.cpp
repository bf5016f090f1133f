#include "skin/reading/ElementTypes.h"

#include "skin/elements/SkinElement.h"

#include <map>

namespace lumora {

template <class T> static SkinElementSubComponent* AddOfType(Object& object) { return &object.Add<T>(); }

SkinElementSubComponent* AddTypeComponent(SkinElement& element, std::string_view type) {
    static const std::map<std::string_view, SkinElementSubComponent* (*)(Object&)> types = {};
    auto found = types.find(type);
    return found == types.end() ? nullptr : found->second(element.GetObject());
}

} // namespace lumora
