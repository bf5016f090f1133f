#include "skin/elements/ElementLook.h"

#include "foundation/values/StoredRecord.h"
#include "skin/elements/SkinElement.h"

namespace lumora {

static void VisitMembers(GivenContent::Giver& giver, auto visit) {
    visit("element", giver.element);
    visit("node", giver.node);
    visit("mark", giver.mark);
    visit("action", giver.action);
}

static void VisitMembers(ElementLook& look, auto visit) {
    visit("visible", look.visible);
    visit("alpha", look.alpha);
    visit("scalex", look.scalex);
    visit("scaley", look.scaley);
    visit("angle", look.angle);
    visit("anchor", look.anchor);
    visit("x", look.x);
    visit("y", look.y);
    visit("width", look.width);
    visit("height", look.height);
    visit("movedx", look.movedx);
    visit("movedy", look.movedy);
    for (auto [name, colour] : {std::pair("background", &look.background), std::pair("border", &look.border)})
        for (int part = 0; part < 4; part++) visit((std::string(name) + "rgba"[part]).c_str(), (*colour)[part]);
    visit("borderwidth", look.borderwidth);
    visit("borderradius", look.borderradius);
    visit("content", look.content);
}

ElementLook ElementLook::Of(const SkinElement& element) {
    const ElementAppearance& shown = element.appearance;
    const ElementPosition& place = element.position;
    const ElementRectangle& box = element.rectangle;
    // Logic that gives other lengths puts the element there, and moves it no further.
    bool authored = place.xposcss == place.default_xposcss && place.yposcss == place.default_yposcss;
    glm::vec2 moved = authored ? glm::vec2(place.x - place.default_x, place.y - place.default_y) : glm::vec2(0);
    return {.visible = shown.visible,
            .alpha = shown.alpha,
            .scalex = shown.scalex,
            .scaley = shown.scaley,
            .angle = shown.angle,
            .anchor = place.anchor,
            .x = place.xposcss,
            .y = place.yposcss,
            .width = place.widthcss,
            .height = place.heightcss,
            .movedx = moved.x,
            .movedy = moved.y,
            .background = box.backgroundcolor,
            .border = box.bordercolor,
            .borderwidth = box.borderwidth,
            .borderradius = box.borderradius,
            .content = GivenContent::GiverOf(element)};
}

void ElementLook::ApplyTo(SkinElement& element) const {
    ElementLook now = Of(element);
    Ref<SkinElement> self = element;
    if (now.x != x || now.y != y || now.anchor != anchor) element.SetPositionTransition(x, y, anchor);
    if (now = Of(element); now.movedx != movedx || now.movedy != movedy)
        element.SetPosition(element.position.x + movedx - now.movedx, element.position.y + movedy - now.movedy);
    if (now.width != width || now.height != height) element.SetSizeTransition(width, height);
    element.SetScale(scalex, scaley);
    element.SetAngle(angle);
    if (now.background != background) element.SetBackgroundColor(background);
    if (now.border != border) element.SetBorderColor(border);
    if (now.borderwidth != borderwidth) element.SetBorderWidth(borderwidth);
    if (now.borderradius != borderradius) element.SetBorderRadius(borderradius);
    // These may show or hide the element, and start what it holds.
    GivenContent::ShowFrom(content, element);
    if (self) element.SetAlpha(alpha);
    if (self) element.SetVisible(visible);
}

Json ElementLook::ChangesTo(const ElementLook& other) const {
    Json changes = StoredRecord::Write(other);
    const Json before = StoredRecord::Write(*this);
    for (auto& [name, value] : before.items())
        if (changes[name] == value) changes.erase(name);
    return changes;
}

ElementLook ElementLook::With(const Json& changes) const { return StoredRecord::Read(changes, *this); }

} // namespace lumora
