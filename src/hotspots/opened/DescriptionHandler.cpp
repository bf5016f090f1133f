#include "hotspots/opened/DescriptionHandler.h"

#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/graphics/Camera.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/FontReplacer.h"
#include "hotspots/ButtonCreator.h"
#include "hotspots/HotspotSelector.h"
#include "hotspots/marks/FacingCanvas.h"
#include "hotspots/marks/HotspotCustomImage.h"
#include "state/tour/NodeObjects.h"
#include "ui/canvases/CanvasGroupFader.h"
#include "ui/look/Look.h"
#include "ui/widgets/FlowLayout.h"
#include "ui/widgets/ScrollingText.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

constexpr float width = 440;
constexpr float fromEdge = 12;
/// The part of the screen's upper right corner that the menu's button takes.
constexpr float menuCorner = 84;

/// Which corner of a panel is at the mark (0,0 lower left to 1,1 upper right), and where that corner is.
struct Corner {
    glm::vec2 pivot, place;
};

/// How far from the middle of its mark a panel begins: an author's own picture may be larger than our disc.
glm::vec2 RoomOfMark(const HotspotVR& hotspot) {
    constexpr float least = 33, gap = 5, litScale = 1.15f;
    auto* own = hotspot.Get<HotspotCustomImage>();
    return glm::max((own ? own->Size() : glm::vec2(0)) * litScale / 2.f + gap, least);
}

Corner CornerFor(ImageAlignment side, glm::vec2 size, glm::vec2 room, const std::optional<Rect>& view) {
    float fromMark = room.x;
    bool left = view && view->Max().x < fromMark + size.x + fromEdge && -view->min.x > view->Max().x;
    bool down = view && view->Max().y < size.y + fromEdge && -view->min.y > view->Max().y;
    if (side == ImageAlignment::Top) return {{left, 0}, {0, room.y}};
    if (side == ImageAlignment::Bottom) return {{left, 1}, {0, -room.y}};
    if (side != ImageAlignment::Center) left = side == ImageAlignment::Left;
    Corner beside{{left, down}, {left ? -fromMark : fromMark, 0}};
    // On a narrow screen the panel would be pushed over its mark, which must stay within reach.
    bool narrow = view && std::max(view->Max().x, -view->min.x) < fromMark + size.x + fromEdge;
    if (!narrow || side != ImageAlignment::Center) return beside;
    return CornerFor(down ? ImageAlignment::Bottom : ImageAlignment::Top, size, room, view);
}

/// How far a panel has to move to be fully visible. A panel that is out of sight together with its mark stays there.
glm::vec2 ShiftIntoView(const Rect& panel, const std::optional<Rect>& view) {
    if (!view) return {0, 0};
    glm::vec2 common = glm::min(view->Max(), panel.Max()) - glm::max(view->min, panel.min);
    if (!view->Contains({0, 0}) && (common.x <= 0 || common.y <= 0)) return {0, 0};
    glm::vec2 back = glm::min(view->Max() - fromEdge - panel.Max(), 0.0f);
    if (panel.Max().x > view->Max().x - menuCorner) back.y = std::min(view->Max().y - menuCorner - panel.Max().y, 0.0f);
    return glm::max(back, view->min + fromEdge - panel.min);
}

/// In a headset a large picture would hang overhead: the panel is moved down towards the height of the eyes, as far as
/// its mark allows.
glm::vec2 ShiftToEyes(const Rect& panel, const Object& canvas) {
    constexpr float large = 400;
    const Camera* camera = Camera::Main();
    bool beside = panel.min.y == 0 && panel.min.x * panel.Max().x > 0;
    if (!XRManager::vrActive || !camera || !beside || panel.size.y < large) return {0, 0};
    float above = canvas.Position().y - camera->GetObject().Position().y, upright = std::max(canvas.Up().y, 0.1f);
    float eyes = -above / (upright * canvas.LocalScale().y), half = panel.size.y / 2;
    return {0, std::clamp(eyes - half, -half, 0.0f)};
}

/// An area has no mark that could close the panel, and may lie behind it.
void AddCloseButton(Rectangle& panel, HotspotVR& area) {
    LineLayout& row = Look::AddRow("Closing", panel);
    row.alignment.x = 1;
    auto parts = Look::AddButton("Close", *row.Get<Rectangle>(), "Dialog/Close");
    parts.button->onClick.Add(area, [&area] { area.CloseDescription(); });
}

} // namespace

DescriptionHandler& DescriptionHandler::Create(HotspotVR& baseHotspot) {
    constexpr int mostLines = 6;
    const ColorSettings& colours = Customization::Get().colorSettings;
    Object* visual = baseHotspot.GetObject().Child("Visual");
    Rectangle& canvas =
        FacingCanvas::Create("Description", visual ? *visual : baseHotspot.GetObject(), HotspotOrder::Panel);

    Rectangle& panel = Look::AddPanelColumn("Panel", canvas, width, 16);
    auto& handler = canvas.GetObject().Add<DescriptionHandler>();
    handler.baseHotspot = baseHotspot;
    handler.panel = panel;
    TextStyle heading = Look::heading;
    heading.maxLines = 3;
    handler.descTitle = Look::AddText("Title", panel, {}, heading, colours.dialogTitle);
    handler.descText = ScrollingText::Create("Text", panel, Look::text, mostLines);
    handler.descText->GetLabel().SetTint(colours.dialogText);
    handler.note = Look::AddText("Note", panel, "Hotspot/CannotOpen", Look::small, Look::mist);
    handler.hotspotsGroup = FlowLayout::Create("Hotspots", panel, {24, 8});
    handler.buttons = FlowLayout::Create("Buttons", panel, {8, 8}).GetObject().Add<ButtonCreator>();
    if (baseHotspot.hotspotType == HotspotType::Poly) AddCloseButton(panel, baseHotspot);
    FontReplacer::ChangeFont(panel.GetObject());
    panel.GetObject().SetActive(false);
    if (auto* devices = XRManager::Instance())
        devices->xrActiveStateChange.Add(handler, [&handler](bool) {
            if (handler.panel->GetObject().Active()) handler.SetPanelLocation();
        });
    return handler;
}

void DescriptionHandler::Show(const HotspotVR& about, bool cannotOpen) {
    subject = about;
    note->GetObject().SetActive(cannotOpen);
    if (&about == baseHotspot.Get()) {
        AddHotspots();
        buttons->Init(about.targetDesc);
    }
    CanvasGroupFader::ShowPanel(panel->GetObject());
    Refresh();
    SetPanelLocation();
}

void DescriptionHandler::ShowNote(std::string_view text) {
    Look::SetWords(*note, text);
    note->GetObject().SetActive(true);
}

void DescriptionHandler::Hide() { CanvasGroupFader::HidePanel(panel->GetObject()); }

void DescriptionHandler::Refresh() {
    if (!subject) return;
    std::string title = subject->Title(), text = subject->Description();
    descTitle->SetText(title);
    descTitle->GetObject().SetActive(!title.empty());
    descText->GetObject().SetActive(!text.empty());
    descText->SetText(text);
}

void DescriptionHandler::AddHotspots() {
    static const Pattern tag(R"re(<hotspot .*?id="(.+?)".*?>)re");
    hotspotsGroup->GetObject().DestroyChildren();
    hotspotsGroup->GetObject().SetActive(true);
    for (auto& match : tag.FindAll(baseHotspot->targetDesc)) AddHotspot(match[1]);
    hotspotsGroup->GetObject().SetActive(!hotspotsGroup->GetObject().Children().empty());
}

void DescriptionHandler::AddHotspot(const std::string& id) {
    auto all = NodeObjects::All<HotspotVR>();
    auto found = std::ranges::find(all, id, &HotspotVR::hotspotId);
    if (found == all.end())
        return Log::Warning("[DescriptionHandler AddHotspot] Hotspot object not found for ID: {}", id);
    const HotspotVR& original = **found;
    std::string name = original.GetObject().Name() + "_nested";
    if (original.x_mode == &HotspotModes::none)
        return Log::Warning("[DescriptionHandler] Can't use an info hotspot in an info description panel, ID: {}", id);
    if (hotspotsGroup->GetObject().Child(name)) return;

    HotspotVR& copy = HotspotSelector::CreateNested(original.hotspotDict, name, *hotspotsGroup);
    copy.hotspotDict = original.hotspotDict;
    copy.hotspotDict.Set("title", original.targetTitle);
    copy.nodeId = original.nodeId;
    copy.nodeSetIndex = original.nodeSetIndex;
    copy.targetNodeSetIndex = original.targetNodeSetIndex;
    copy.distance = original.distance;
    copy.pan = baseHotspot->pan;
    copy.tilt = baseHotspot->tilt;
    copy.parentHotspot = baseHotspot;
    // A click on the copy closes the panel, and the copy's scripts must go on after that.
    copy.elementControl = original.elementControl;
    copy.Init();
}

void DescriptionHandler::SetPanelLocation() {
    constexpr float round = 20, tight = 4;
    // An area is no point beside which a panel could stand: the panel opens where the viewer looks.
    bool area = baseHotspot->hotspotType == HotspotType::Poly;
    if (const Camera* camera = Camera::Main(); camera && area)
        GetObject().SetPosition(camera->GetObject().Position() + camera->GetObject().Forward() * baseHotspot->distance);
    auto& facing = *Get<FacingCanvas>();
    facing.Face();
    panel->LayOutNow();
    glm::vec2 size = panel->Size();
    auto view = facing.View();
    Corner corner = area ? Corner{glm::vec2(0.5f), {0, 0}}
                         : CornerFor(baseHotspot->imageAlignment, size, RoomOfMark(*baseHotspot), view);
    Rect place{corner.place - corner.pivot * size, size};
    glm::vec2 shift = view ? ShiftIntoView(place, view) : ShiftToEyes(place, GetObject());
    panel->SetPivot(corner.pivot).SetPosition(corner.place + shift);
    facing.middle = corner.place.x + (0.5f - corner.pivot.x) * size.x;
    facing.Face();

    glm::vec4 radii(round);
    int fromLowerLeftClockwise = corner.pivot.x == 0 ? int(corner.pivot.y) : 3 - int(corner.pivot.y);
    if (!area && glm::length(shift) < round) radii[fromLowerLeftClockwise] = tight;
    panel->Get<Plate>()->SetRadii(radii);
}

} // namespace lumora
