/*
 * Builds the three forms of a mark and keeps their look in step with pointers. A handler sits on
 * the part that can be pointed at, and its state event drives the colours and sizes of the visible
 * parts. ShowTitle and WearPicture both lead to PlaceTitlePlate, which measures the text against
 * the view and chooses the side. Discs made by Create join a roster, so that a name which is a
 * target gives way to other marks' discs.
 */
#include "hotspots/marks/HotspotMark.h"

#include "engine/base/Texts.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Roster.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/InterfaceColours.h"
#include "hotspots/HotspotVR.h"
#include "hotspots/marks/FacingCanvas.h"
#include "ui/canvases/CanvasGroupFader.h"
#include "ui/look/Look.h"

namespace lumora {

namespace {

constexpr float whiteSize = 56, darkSize = 44, litScale = 1.15f, pressedScale = 1.05f, seconds = 0.15f;
/// How much larger than the disc the area for pointers is, on all sides.
constexpr float targetPadding = 8;

const ColorSettings& Colours() { return Customization::Get().colorSettings; }

StateColours LightColours(float opacityAtRest = 1) {
    Colour rest = Colours().uiHotspotIconColor * Colour(1, 1, 1, opacityAtRest);
    Colour lit = Colours().uiHotspotIconColorHighlight;
    return {.normal = rest, .highlighted = lit, .pressed = lit, .selected = lit, .disabled = rest};
}

/// The part of a disc that pointers meet, together with a name that always shows.
class MarkTarget : public Plate {
public:
    Ref<HotspotMark> mark;

    void OnEnable() override {
        Plate::OnEnable();
        // The roster thus holds just the enabled targets, and a hidden mark cannot take a point
        // from another mark's name. OnDisable undoes the two steps in reverse order.
        All().Join(*this);
    }
    void OnDisable() override {
        All().Leave(*this);
        Plate::OnDisable();
    }
    bool Covers(glm::vec2 local) const override {
        return Plate::Covers(local) || (mark && mark->HasNameAt(GetObject().ToWorld({local, 0})));
    }
    /// Whether the disc is seen where the camera sees this point.
    bool IsSeenAt(glm::vec3 point) const {
        const Camera* camera = Camera::Main();
        if (!camera) return false;
        glm::vec3 eye = GetObject().ToLocal(camera->GetObject().Position()), way = GetObject().ToLocal(point) - eye;
        // Follows the line from the eye through the point to the disc's plane, z = 0: an eye at
        // (0, 0, -10) and a way of (1, 0, 5) meet it at (2, 0, 0). It must ask Plate::Covers and
        // not Covers, since that asks HasNameAt, which comes back here.
        return way.z > 0 && Plate::Covers(eye - way * (eye.z / way.z));
    }
    static Roster<MarkTarget>& All() {
        static Roster<MarkTarget> targets;
        return targets;
    }
};

Plate& AddRound(std::string name, Rectangle& parent, float size, const Colour& colour) {
    Plate& plate = Look::AddPlate(Rectangle::Create(std::move(name), parent, glm::vec2(size)), size / 2, colour);
    plate.pointerTarget = false;
    return plate;
}

Label& AddSign(std::string name, Rectangle& parent, const char* icon, float size, const Colour& colour) {
    if (icon) return Look::AddIcon(std::move(name), parent, icon, size, colour);
    TextStyle style{.size = 1.15f * size, .weight = FontWeight::Bold, .lineHeight = size};
    return Look::AddText(std::move(name), parent, "?", style, colour, AlignX::Centre);
}

void GrowWhenLit(HotspotMouseHandler& handler, Object& grown) {
    handler.onState.Add(grown, [&grown](Selectable::State state) {
        using State = Selectable::State;
        bool lit = state == State::Highlighted || state == State::Selected;
        Tween::Scale(grown,
                     glm::vec3(lit                       ? litScale
                               : state == State::Pressed ? pressedScale
                                                         : 1),
                     {.seconds = seconds});
    });
}

void ColourWhenLit(HotspotMouseHandler& handler, Object& title) {
    SetCustomColors(title, "Hotspot");
    handler.onState.Add(title, [&title](Selectable::State state) {
        SetCustomColors(title, "Hotspot", state != Selectable::State::Normal && state != Selectable::State::Disabled);
    });
}

} // namespace

HotspotMark& HotspotMark::Create(Object& visual, Sign sign) {
    Rectangle& canvas = FacingCanvas::Create("Canvas", visual);
    auto& mark = visual.Add<HotspotMark>();
    float size = sign.white ? whiteSize : darkSize;
    // The name starts 18 beyond the disc's edge: at 46 for a white mark, at 40 for a dark one.
    mark.titleAside = size / 2 + 18;
    // The plate comes before the disc among the canvas's children, so the disc covers the plate's
    // beginning.
    mark.AddTitlePlate(canvas);

    Rectangle& disc = Rectangle::Create("Mark", canvas, glm::vec2(size));
    auto& target = disc.GetObject().Add<MarkTarget>();
    target.SetRadius(size / 2).SetTint(Look::none);
    target.targetPadding = targetPadding;
    target.mark = mark;
    mark.handler = disc.GetObject().Add<HotspotMouseHandler>();
    mark.handler->ringRadius = size / 2;
    mark.AddDisc(disc, sign, true);
    ColourWhenLit(*mark.handler, mark.titlePlate->GetObject());
    return mark;
}

// Uses two canvases: one turned flat for the arrow, 100 units of 0.008 or 0.8 wide, and one that
// faces the viewer for the tick and the name. AddDisc isn't called, so leadsOn keeps its initial
// true, and titleAside stays 0, which tells PlaceTitlePlate to put the name above.
HotspotMark& HotspotMark::CreateArrow(Object& visual) {
    constexpr float size = 100, unit = 0.008f;
    auto& mark = visual.Add<HotspotMark>();
    Rectangle& ground = Canvas::CreateInWorld("Ground", {0, 0}, unit, &visual);
    ground.GetObject().SetLocalRotation(Euler(90, 0, 0));
    ground.Get<Canvas>()->sortingLayer = SortingLayer::Hotspots;

    Rectangle& arrow = Rectangle::Create("Mark", ground, glm::vec2(size));
    Look::AddPlate(arrow, size / 4, Look::none);
    mark.handler = arrow.GetObject().Add<HotspotMouseHandler>();
    mark.handler->ringRadius = size / 4;
    mark.handler->AddColours(Look::AddIcon("UI-Arrow", arrow, Look::Icon::capitals, size), LightColours(0.5f));
    GrowWhenLit(*mark.handler, arrow.GetObject());

    Rectangle& canvas = FacingCanvas::Create("Canvas", visual);
    // Flat on the ground, the sign could not be read.
    mark.AddVisited(Rectangle::Create("Standing", canvas, glm::vec2(whiteSize)));
    mark.AddTitlePlate(canvas);
    ColourWhenLit(*mark.handler, mark.titlePlate->GetObject());
    return mark;
}

// The handler sits on the row, so the name beside the disc belongs to the pointer's target too.
// titlePlate stays null, and by that ShowTitle, HasNameAt and Raise recognise a mark in a panel.
HotspotMark& HotspotMark::CreateInRow(Rectangle& row, Sign sign) {
    auto& mark = row.GetObject().Add<HotspotMark>();
    Look::AddPlate(row, darkSize / 2, Look::none);
    mark.handler = row.GetObject().Add<HotspotMouseHandler>();
    mark.handler->ringRadius = darkSize / 2;

    Rectangle& disc = Rectangle::Create("Mark", row, glm::vec2(darkSize));
    disc.GetObject().Add<LayoutElement>().preferred = glm::vec2(darkSize);
    mark.AddDisc(disc, sign, false);
    TextStyle style = Look::text;
    style.maxLines = 1;
    mark.titleText = Look::AddText("UT-Title", row, {}, style, Colours().uiHotspotTextColor);
    ColourWhenLit(*mark.handler, mark.titleText->GetObject());
    return mark;
}

void HotspotMark::AddDisc(Rectangle& place, Sign sign, bool shadow) {
    constexpr float whiteEdge = 3, darkEdge = 2.5f, loaderAway = 10, loaderWidth = 5;
    leadsOn = sign.white;
    const Colour& dark = Colours().uiHotspotShadowColor;
    float size = place.Size().x;
    Plate& ground = AddRound(sign.white ? "US-Ring" : "US-Disc", place, size, dark);
    if (shadow) ground.SetShadow(2, 8, Look::shade);
    if (sign.white) {
        handler->AddColours(AddRound("UI-Disc", place, size - 2 * whiteEdge, Look::white), LightColours());
        signIcon = AddSign("US-Icon", place, sign.icon, size / 2, dark);
    } else {
        Ring& ring = Rectangle::Create("UI-Ring", place).Fill().GetObject().Add<Ring>().SetThickness(darkEdge);
        ring.pointerTarget = false;
        handler->AddColours(ring, LightColours());
        signIcon = AddSign("UI-Icon", place, sign.icon, size / 2, Look::white);
        handler->AddColours(*signIcon, LightColours());
    }
    GrowWhenLit(*handler, place.GetObject());

    fillImage = Look::AddProgressRing("UL-SelectionBar", place, size + 2 * loaderAway, loaderWidth, dark);
    fillImage->SetTint(Colours().uiHotspotLoaderColor);
    ShowLoader(false);
    AddVisited(place);
}

// Can be called repeatedly with the same picture, as NodePreviewImage does for the steps of its
// growth: size and distance are set anew from the argument. For a width of 140 the name starts at
// 88.
void HotspotMark::WearPicture(glm::vec2 size, Rectangle& picture) {
    wearsPicture = true;
    Disc().SetSizeOffset(size);
    // Disc, edge and sign are found by their prefixes. The loader with "UL-", the tick's plate
    // with "UV-" and the picture itself don't match and stay.
    for (Object* part : Disc().GetObject().Children())
        if (part->Name().starts_with("UI-") || part->Name().starts_with("US-")) part->SetActive(false);
    // As the first child, the picture lies beneath the loader and the tick.
    picture.GetObject().SetSiblingIndex(0);
    titleAside = size.x / 2 + 18;
    if (titleShown) PlaceTitlePlate();
}

void HotspotMark::LightUp(Graphic& part) { handler->AddColours(part, LightColours()); }

void HotspotMark::AddVisited(Rectangle& disc) {
    constexpr float size = 22;
    Plate& seen = AddRound("UV-Visited", disc, size, Colours().uiHotspotVisitedColor);
    seen.SetBorder(2, Colours().uiHotspotShadowColor).Place().Pin({1, 0}, {5, -3}, glm::vec2(size));
    Look::AddIcon("US-Tick", seen.Place(), Look::Icon::tick, 12, Colours().uiHotspotShadowColor);
    visitedIcon = seen;
    seen.GetObject().SetActive(false);
}

void HotspotMark::AddTitlePlate(Rectangle& canvas) {
    titlePlate = Rectangle::Create("US-TitlePlate", canvas);
    Look::AddPlate(*titlePlate, 12, Colours().uiHotspotShadowColor).SetShadow(2, 8, Look::shade).pointerTarget = false;
    titleText = Look::AddText("UT-Title", *titlePlate, {}, Look::name, Colours().uiHotspotTextColor);
    titlePlate->GetObject().Add<CanvasGroup>().alpha = 0;
    titlePlate->GetObject().SetActive(false);
}

void HotspotMark::ShowTitle(std::string_view title) {
    constexpr size_t longTitle = 200;
    constexpr int mostLines = 12;
    constexpr float longTitleScale = 0.6f;
    // Knowing the former state lets the fades run when the name comes or goes, and not when one
    // title replaces another.
    bool wasShown = std::exchange(titleShown, !title.empty());
    if (!titlePlate) return titleText->SetText(title);

    auto* group = titlePlate->Get<CanvasGroup>();
    if (!titleShown) {
        // The old text is kept while the plate fades out, though Title() is empty from now on.
        if (wasShown) CanvasGroupFader::Hide(group, seconds, Ease::QuadOut);
        return;
    }
    TextStyle style = titleText->Style();
    // A title of 200 UTF-16 units keeps the full size, one of 201 gets 0.6 of it. The sizes are
    // taken from Look::name and not from the present style, so repeated calls don't shrink the
    // text further.
    float scale = LengthUtf16(title) > longTitle ? longTitleScale : 1;
    style.size = Look::name.size * scale;
    style.lineHeight = Look::name.lineHeight * scale;
    style.maxLines = mostLines;
    titleText->SetStyle(style);
    titleText->SetText(title);
    PlaceTitlePlate();
    if (!wasShown) CanvasGroupFader::Show(group, seconds, Ease::QuadOut);
}

bool HotspotMark::HasNameAt(glm::vec3 point) const {
    if (!nameIsTarget || !titleShown || !titlePlate) return false;
    const Object& plate = titlePlate->GetObject();
    if (!plate.Get<Plate>()->Covers(plate.ToLocal(point))) return false;
    bool free = true;
    // Another mark's disc wins over this name where both are seen; the mark's own disc doesn't
    // count against it.
    MarkTarget::All().ForEach([&](const MarkTarget& other) { free &= other.mark == this || !other.IsSeenAt(point); });
    return free;
}

/// Places the plate with the name. It begins behind the disc and extends to the right, or to the left where the screen
/// ends. An arrow has its name above.
void HotspotMark::PlaceTitlePlate() {
    constexpr float after = 18, above = 9, aboveArrow = 56;
    auto view = titlePlate->GetObject().Parent()->Get<FacingCanvas>()->View();
    bool seen = view && view->Contains({0, 0});
    // In a narrow window, a long name must be broken into more lines to fit on one side.
    float widest = 400;
    // The side with more room counts: with a view from -300 to 200 and a titleAside of 46, 300 -
    // 46 - 18 leaves 236 for the text.
    if (seen) widest = std::min(widest, std::max(view->Max().x, -view->min.x) - titleAside - after);
    glm::vec2 text = glm::ceil(titleText->SizeFor(0));
    if (text.x > widest) text = glm::ceil(titleText->SizeFor(widest));
    text.x += 1; // a rounding error must not cause a line break
    float height = text.y + 2 * above;
    if (titleAside == 0) {
        float half = text.x / 2 + after;
        // Moves the name inwards as far as needed: with half = 118 and a right end at 80, the
        // middle goes to -38. If both ends are too near, the left one wins.
        float middle = seen ? std::max(view->min.x + half, std::min(view->Max().x - half, 0.0f)) : 0;
        titlePlate->SetPivot({0.5f, 0}).SetPosition({middle, aboveArrow}).SetSizeOffset({2 * half, height});
        titleText->Place().Fill(after, 0, after, 0);
        return;
    }
    // A plate that is higher than the disc extends behind the whole disc.
    float behindDisc = text.y > Look::name.lineHeight ? titleAside - 6 : 6;
    // For a white mark, a single line gives 46 + 6 = 52 before the text and a plate that starts 6
    // behind the middle; with more lines it starts 40 behind it. In both cases the text itself
    // begins at titleAside.
    float before = titleAside + behindDisc, reach = titleAside + text.x + after;
    // The name goes to the left if it doesn't fit on the right and the left has more room;
    // otherwise it stays on the right, even where neither side is wide enough.
    bool left = view && view->Max().x < reach && -view->min.x > view->Max().x;
    titlePlate->SetPivot({left ? 1 : 0, 0.5f}).SetPosition({left ? behindDisc : -behindDisc, 0});
    titlePlate->SetSizeOffset({before + text.x + after, height});
    titleText->Place().Fill(left ? after : before, 0, left ? before : after, 0);
}

void HotspotMark::SetVisited(bool visited, bool failed) {
    Object& sign = visitedIcon->GetObject();
    // Tint and letter are set anew on each call, so a cross turns back into a tick when a later
    // call reports no failure.
    visitedIcon->SetTint(failed ? Look::clay : Colours().uiHotspotVisitedColor);
    sign.GetBelow<Label>(true)->SetText(failed ? Look::Icon::close : Look::Icon::tick);
    sign.SetActive(visited);
}

void HotspotMark::Raise(int newHeight) {
    if (!titlePlate) return;
    // A step from 1 to 2 brings the canvas forward again, one from 2 to 1 changes nothing, and a
    // return to 0 puts it back. A repeated height has no effect.
    int before = std::exchange(height, newHeight);
    if (height > before) DrawingOrder::BringToFront(*Facing().Get<Canvas>());
    if (height == 0 && before > 0) DrawingOrder::PutBack(*Facing().Get<Canvas>(), DrawingOrder::Mark);
}

Ring* HotspotMark::ShowLoader(bool shown) {
    // The fill goes back to zero on showing and on hiding, so no earlier progress is left.
    if (fillImage) fillImage->SetFill(0).GetObject().Parent()->SetActive(shown);
    return fillImage.Get();
}

} // namespace lumora
