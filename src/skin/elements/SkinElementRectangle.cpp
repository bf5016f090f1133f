// An element's background, border and shadow.
#include "engine/ui/Graphic.h"
#include "skin/elements/SkinElement.h"

namespace lumora {

/// Other containers are often as large as the screen, and must not keep pointers from the panorama.
static bool WaitsForPointers(const SkinElement& container) {
    return container.appearance.handcursor || container.xmlNode.find_child([](const pugi::xml_node& child) {
        std::string_view source = child.child_value("source");
        return source.starts_with("mouse") || source.ends_with("click") || source == "pressed";
    });
}

Rectangle& SkinElement::Inset(Rectangle& place) const {
    float border = float(shownRectangle.borderwidth);
    return place.Fill(border, border, border, border);
}

glm::vec4 SkinElement::CornerRadii() const {
    return shownRectangle.borderradiussplitvector.value_or(glm::vec4(float(shownRectangle.borderradius)));
}

void SkinElement::SetRectangle() {
    const ElementRectangle& look = shownRectangle;
    const auto& shadow = advanced.css_vr_styles.boxShadow;
    // Outer corners have the same middles as those within the border.
    glm::vec4 radii = CornerRadii() + glm::sign(CornerRadii()) * float(look.borderwidth);
    // A clip has one radius, which must take nothing from the sharpest corner.
    if (auto* mask = scaleTransform->Get<Clip>()) mask->radius = std::min({radii.x, radii.y, radii.z, radii.w});
    bool catches = !advanced.permeable && (look.defined || (skin_type == "container" && WaitsForPointers(*this)));
    if (!rectBackground) {
        if (!look.backgroundenabled && look.borderwidth == 0 && !shadow && !catches) return;
        Object& object = Rectangle::Create("Background", *scaleTransform).Fill().GetObject();
        object.SetSiblingIndex(0);
        rectBackground = object.Add<Plate>();
    }
    rectBackground->SetRadii(radii);
    rectBackground->SetBorder(float(look.borderwidth), look.bordercolor);
    rectBackground->SetTint(look.backgroundenabled ? look.backgroundcolor : Colour(0));
    rectBackground->pointerTarget = catches;
    if (shadow) rectBackground->SetShadow(shadow->offset, shadow->blur, shadow->spread, shadow->color);
}

void SkinElement::SetBackgroundColor(Colour colour, Transition transition) {
    if (std::exchange(rectangle.backgroundcolor, colour) == colour) return;
    Tween::Vector(*this, "background", shownRectangle.backgroundcolor, colour, Timing(transition), [this](Colour now) {
        shownRectangle.backgroundcolor = now;
        SetRectangle();
    });
}

void SkinElement::SetBorderColor(Colour colour, Transition transition) {
    if (std::exchange(rectangle.bordercolor, colour) == colour) return;
    Tween::Vector(*this, "border", shownRectangle.bordercolor, colour, Timing(transition), [this](Colour now) {
        shownRectangle.bordercolor = now;
        SetRectangle();
    });
}

void SkinElement::SetBorderWidth(int width, Transition transition) {
    width = std::clamp(width, 0, ElementRectangle::mostPixels);
    if (std::exchange(rectangle.borderwidth, width) == width) return;
    Tween::Float(*this, "width", float(shownRectangle.borderwidth), float(width), Timing(transition),
                 [this](float now) {
                     shownRectangle.borderwidth = int(std::nearbyint(now));
                     if (graphicTransform) Inset(*graphicTransform);
                     // A type that has taken the content area elsewhere places it too.
                     if (contentTransform && contentTransform->GetObject().Parent() == &scaleTransform->GetObject())
                         Inset(*contentTransform);
                     ApplyPlace();
                     SetRectangle();
                 });
}

void SkinElement::SetBorderRadius(int radius, Transition transition) {
    radius = std::clamp(radius, 0, ElementRectangle::mostPixels);
    if (std::exchange(rectangle.borderradius, radius) == radius) return;
    Tween::Float(*this, "radius", float(shownRectangle.borderradius), float(radius), Timing(transition),
                 [this](float now) {
                     shownRectangle.borderradius = int(std::nearbyint(now));
                     SetRectangle();
                 });
}

} // namespace lumora
