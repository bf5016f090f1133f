#pragma once

#include "engine/scene/Object.h"

#include <optional>
#include <string>
#include <string_view>

namespace lumora {

class SkinElement;

/// The part of an element that belongs to its type. It stands beside the SkinElement, holds the type's own properties,
/// and draws below the element's rectangles.
class SkinElementSubComponent : public Component {
public:
    /// Called once, when the element has its place and size, and before its logic and its children are set up.
    virtual void InitElement() = 0;
    /// Called once, when all children are set up and placed.
    virtual void OnChildrenReady() {}
    /// Called when the size within the border has changed.
    virtual void UpdateSize(float /*width*/, float /*height*/) {}
    /// False for a type that takes no value.
    virtual bool SetValue(const std::string& /*actionValue*/, const std::string& /*actionValue2*/) { return false; }
    /// What it shows, as SetValue takes it: a text or an address. None for a type whose value does something else.
    virtual std::optional<std::string> Content() const { return {}; }
    /// Shows again what the author has given.
    virtual void TakeBackContent(const std::string& authored) { SetValue(authored, {}); }
    /// How far a viewer has come in that, as JSON for another device: a film's time, or a document's page. Empty for a
    /// type without such a state.
    virtual std::string GetState() const { return {}; }
    virtual void SetState(std::string_view /*json*/) {}
    /// Called when the element's hotspot has changed, and so the values of its placeholders.
    virtual void OnContextChanged() {}
    /// Called when the element's `mouseOver` or `mouseDown` has changed.
    virtual void OnPointerStateChanged() {}
    virtual void OnShow() {}
    virtual void OnHide() {}
    virtual glm::vec2 GetContentSize() const;

    enum class PictureState { None, Loading, Shown, Failed };
    /// The state of the picture that the element shows at rest.
    virtual PictureState GetPictureState() const { return PictureState::None; }

    SkinElement& Element() const;
};

} // namespace lumora
