// An element's background, border and shadow.
#include "engine/ui/BlurredBackdrop.h"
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

/// The clip is within the border, so that border and shadow are not cut.
void SkinElement::SetMask() {
    if (!appearance.mask) return;
    // A clip has one radius, which must take nothing from the sharpest corner.
    glm::vec4 radii = CornerRadii();
    // A scroll area's content moves within its graphics.
    for (auto& masked : {graphicTransform, skin_type == "scrollarea" ? nullptr : contentTransform})
        if (masked) masked->GetObject().GetOrAdd<Clip>().radius = std::min({radii.x, radii.y, radii.z, radii.w});
}

void SkinElement::SetRectangle() {
    const ElementRectangle& look = shownRectangle;
    const auto& shadow = advanced.css_vr_styles.boxShadow;
    // Outer corners have the same middles as those within the border.
    glm::vec4 radii = CornerRadii() + glm::sign(CornerRadii()) * float(look.borderwidth);
    // A type that has taken the content area elsewhere places it too.
    for (auto& inner : {graphicTransform, contentTransform})
        if (inner && inner->GetObject().Parent() == &scaleTransform->GetObject()) Inset(*inner);
    SetMask();
    if (float blur = advanced.css_vr_styles.backdropBlur; blur > 0) {
        if (!backdrop)
            backdrop = Rectangle::Create("Backdrop", *scaleTransform).Fill().GetObject().Add<BlurredBackdrop>();
        backdrop->GetObject().SetSiblingIndex(0);
        backdrop->SetLook(blur, radii);
    }
    bool catches = !advanced.permeable && (look.defined || (skin_type == "container" && WaitsForPointers(*this)));
    if (!rectBackground) {
        if (look.backgroundcolor.a == 0 && look.borderwidth == 0 && !shadow && !catches) return;
        Object& object = Rectangle::Create("Background", *scaleTransform).Fill().GetObject();
        object.SetSiblingIndex(backdrop ? 1 : 0);
        rectBackground = object.Add<Plate>();
    }
    rectBackground->SetRadii(radii);
    rectBackground->SetBorder(float(look.borderwidth), look.bordercolor);
    rectBackground->SetTint(look.backgroundcolor);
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
