#pragma once

#include "engine/scene/Object.h"

#include <string>

namespace lumora {

class SkinElement;

/// What makes an element one of its type. It stands beside the SkinElement, keeps the type's own properties, and builds
/// what it draws below the element's rectangles.
class SkinElementSubComponent : public Component {
public:
    /// Once, when the element has its place and size, before its logic and its children are set up.
    virtual void InitElement() = 0;
    /// Once, when all its children are set up and laid out.
    virtual void OnChildrenReady() {}
    /// The size within the border has changed.
    virtual void UpdateSize(float /*width*/, float /*height*/) {}
    /// False for a type that takes no value.
    virtual bool SetValue(const std::string& /*actionValue*/, const std::string& /*actionValue2*/) { return false; }
    /// The element's hotspot has changed, and with it what its placeholders stand for.
    virtual void OnContextChanged() {}
    /// `mouseOver` or `mouseDown` of the element has changed.
    virtual void OnPointerStateChanged() {}
    virtual void OnShow() {}
    virtual void OnHide() {}
    virtual glm::vec2 GetContentSize() const;

    enum class PictureState { None, Loading, Shown, Failed };
    /// Of the picture that it shows at rest.
    virtual PictureState GetPictureState() const { return PictureState::None; }

    SkinElement& Element() const;
};

} // namespace lumora
