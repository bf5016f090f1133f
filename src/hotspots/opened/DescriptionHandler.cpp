/*
 * Builds and runs the panel that opens at a mark, with title, scrolling text, note, nested marks,
 * buttons and a row for closing. Create makes it once, hidden; Show fills it for a subject, which
 * may be another hotspot than the base, and UpdateWords can renew the words later. Nested marks
 * and buttons come from the base hotspot's text. SetPanelLocation ends the showing, since it
 * measures the finished content, and it runs again when the window, the screen edges or the XR
 * state change.
 */
#include "hotspots/opened/DescriptionHandler.h"

#include "content/TellAuthor.h"
#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "engine/graphics/Camera.h"
#include "engine/graphics/Display.h"
#include "foundation/edition/Customization.h"
#include "foundation/edition/FontReplacer.h"
#include "foundation/ports/EventManager.h"
#include "foundation/ports/InteractionRule.h"
#include "hotspots/ButtonCreator.h"
#include "hotspots/HotspotSelector.h"
#include "hotspots/marks/FacingCanvas.h"
#include "hotspots/opened/LinksInText.h"
#include "hotspots/opened/PanelPlace.h"
#include "state/tour/NodeObjects.h"
#include "ui/canvases/CanvasGroupFader.h"
#include "ui/canvases/InView.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/look/Look.h"
#include "ui/widgets/FlowLayout.h"
#include "ui/widgets/ScrollHelpers.h"
#include "ui/widgets/ScrollingColumn.h"
#include "ui/widgets/ScrollingText.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

constexpr float width = 440;

/// The other marks in a panel. Where there is no room for all of them, they scroll.
class MarksInPanel : public Component, public LayoutSource {
public:
    static MarksInPanel& Create(Rectangle& panel) {
        Rectangle& list = AddScrollingColumn("Marks", panel);
        // Sits on the list's parent, so that the panel's layout asks this class for a size and not
        // the full list.
        auto& self = list.GetObject().Parent()->Add<MarksInPanel>();
        self.list = list;
        self.group = FlowLayout::Create("Hotspots", list, {24, 8});
        return self;
    }
    /// Where the marks are put.
    Ref<Rectangle> group;

    LayoutSize Measure(int axis) const override {
        constexpr float fewest = 96;
        if (axis == 0) return {.flexible = 1};
        float height = LayoutGroup::WishOf(*list, 1).preferred;
        // Up to 96 the marks keep their full height, beyond that they can shrink: a list of 300
        // asks for 300 and accepts 96, one of 40 asks for 40 and accepts no less.
        return {std::min(height, fewest), height, 0};
    }

private:
    Ref<Rectangle> list;
};

/// For a panel without a mark that could close it.
Rectangle& AddCloseButton(Rectangle& panel, HotspotVR& hotspot) {
    LineLayout& row = Look::AddRow("Closing", panel);
    row.alignment.x = 1;
    auto parts = Look::AddButton("Close", *row.Get<Rectangle>(), "Dialog/Close");
    parts.button->onClick.Add(hotspot, [&hotspot] { hotspot.CloseDescription(); });
    return *row.Get<Rectangle>();
}

} // namespace

DescriptionHandler& DescriptionHandler::Create(HotspotVR& baseHotspot, HotspotVR& mark) {
    constexpr int mostLines = 6;
    const ColorSettings& colours = Customization::Get().colorSettings;
    Object* visual = mark.GetObject().Child("Visual");
    Rectangle& canvas = FacingCanvas::Create("Description", visual ? *visual : mark.GetObject());

    Rectangle& panel = Look::AddPanelColumn("Panel", canvas, width, 16);
    // Empty for now; FitHeight sets a height in it when the content is too high.
    panel.GetObject().Add<LayoutElement>();
    auto& handler = canvas.GetObject().Add<DescriptionHandler>();
    handler.baseHotspot = baseHotspot;
    handler.mark = mark;
    handler.panel = panel;
    handler.descTitle = Look::AddText("Title", panel, {}, Look::heading, colours.dialogTitle);
    handler.descText = ScrollingText::Create("Text", panel, Look::text, mostLines);
    Label& text = handler.descText->GetLabel();
    text.SetTint(colours.dialogText);
    LinksInText::AddTo(text, baseHotspot);
    handler.descText->GetObject().GetBelow<ScrollView>(true)->GetObject().Add<ScrollWatcher>();
    handler.note = Look::AddText("Note", panel, {}, Look::small, Look::mist);
    auto& marks = MarksInPanel::Create(panel);
    handler.marks = marks.Get<Rectangle>();
    handler.hotspotsGroup = marks.group;
    handler.buttons = FlowLayout::Create("Buttons", panel, {8, 8}).GetObject().Add<ButtonCreator>();
    handler.closing = AddCloseButton(panel, baseHotspot);
    FontReplacer::ChangeFont(panel.GetObject());
    panel.GetObject().SetActive(false);
    // Takes whatever arguments the events bring and ignores them. A hidden panel is skipped, as
    // Show places it when it opens.
    auto placeAgain = [&handler](auto&&...) {
        if (handler.panel->GetObject().Active()) handler.SetPanelLocation();
    };
    Display::OnResized().Add(handler, placeAgain);
    ScreenEdges::onChanged.Add(handler, placeAgain);
    if (auto* devices = XRManager::Instance()) devices->xrActiveStateChange.Add(handler, placeAgain);
    return handler;
}

void DescriptionHandler::Show(const HotspotVR& about, std::string_view words) {
    subject = about;
    ShowNote(words);
    // Nested marks are read from the base hotspot's text, so they are rebuilt when it is the
    // subject itself.
    if (&about == baseHotspot.Get()) AddHotspots();
    NoteOpened(GetObject());
    // standsFree must be settled before Refresh and SetPanelLocation, which both depend on it.
    FindMark();
    DrawingOrder::BringToFront(*Get<Canvas>());
    CanvasGroupFader::ShowPanel(panel->GetObject());
    EventManager::onOpened();
    Refresh();
    SetPanelLocation();
}

/// A script may open what belongs to a mark behind the viewer.
void DescriptionHandler::FindMark() {
    // An earlier showing may have moved the canvas in front of the camera; the test for the view
    // needs the mark's own place.
    GetObject().SetLocalPosition({0, 0, 0});
    standsFree = mark->hotspotType == HotspotType::Poly || !IsInView(GetObject().Position());
    // A mark that a guide withholds closes nothing.
    closing->GetObject().SetActive((standsFree || IsOpenHereAlone(GetObject())) && !hasCloseButton);
}

void DescriptionHandler::ShowNote(std::string_view text) {
    Look::SetWords(*note, text);
    note->GetObject().SetActive(!text.empty());
}

void DescriptionHandler::Hide() { CanvasGroupFader::HidePanel(panel->GetObject()); }

void DescriptionHandler::Refresh() {
    UpdateWords(true);
    if (subject) buttons->Init(baseHotspot->targetDesc);
}

void DescriptionHandler::UpdateWords(bool fromStart) {
    if (!subject) return;
    auto height = [this] { return panel->Get<LineLayout>()->Measure(1).preferred; };
    // Measures what the content wishes and not the panel's size, which FitHeight may have cut.
    float before = height();
    std::string title = subject->Title(), text = subject->Description();
    // A title of many lines scrolls with the text.
    constexpr int mostLines = 3;
    float inside = panel->Size().x - 2 * panel->Get<LineLayout>()->padding.x;
    // A title of four lines or more goes in bold to the start of the text. The exchange leaves it
    // empty, so its own label is hidden below.
    if (TextLayout(title, Look::heading, inside).LineCount() > mostLines)
        text = fmt::format("<size={}><b>{}</b></size>\n{}", Look::heading.size, std::exchange(title, {}), text);
    descTitle->SetText(title);
    descTitle->GetObject().SetActive(!title.empty());
    descText->GetObject().SetActive(!text.empty());
    descText->SetText(text, fromStart);
    // A text that counts seconds doesn't move its panel. One that stands free would come to where the viewer looks now.
    if (panel->GetObject().Active() && !standsFree && height() != before) SetPanelLocation();
}

void DescriptionHandler::AddHotspots() {
    static const Pattern tag(R"re(<hotspot .*?id="(.+?)".*?>)re");
    hotspotsGroup->GetObject().DestroyChildren();
    // On while the marks are added, and off again if none could be added.
    marks->GetObject().SetActive(true);
    for (auto& match : tag.FindAll(baseHotspot->targetDesc)) AddHotspot(match[1]);
    marks->GetObject().SetActive(!hotspotsGroup->GetObject().Children().empty());
}

void DescriptionHandler::AddHotspot(const std::string& id) {
    auto all = NodeObjects::All<HotspotVR>();
    auto found = std::ranges::find(all, id, &HotspotVR::hotspotId);
    auto leaveOut = [&](const char* why) {
        Log::Warning("[DescriptionHandler AddHotspot] {} is left out, {}", id, why);
        TellAuthor("hotspot", id, {}, fmt::format("the text of \"{}\" holds it, {}", baseHotspot->hotspotId, why));
    };
    if (found == all.end()) return leaveOut("and the place has none with this id");
    HotspotVR& original = **found;
    std::string name = original.GetObject().Name() + "_nested";
    if (original.x_mode == &HotspotModes::none)
        return leaveOut(original.vrScriptOnClick.empty() ? "and it opens nothing but a text itself"
                                                         : "and only hotspots with a link stand in a text");
    // An id that the text names twice gets one mark.
    if (hotspotsGroup->GetObject().Child(name)) return;

    // The copy takes its target's settings from the original, but pan, tilt and parent from the
    // base hotspot, in whose panel it appears. Init comes after these fields are filled.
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
    original.AppearsAlsoAs(copy);
}

void DescriptionHandler::SetPanelLocation() {
    constexpr float round = 20, tight = 4;
    // A panel that stands free goes to the mark's distance straight ahead of the camera; without a
    // camera it stays where it is.
    if (const Camera* camera = Camera::Main(); camera && standsFree)
        GetObject().SetPosition(camera->GetObject().Position() + camera->GetObject().Forward() * mark->distance);
    auto& facing = *Get<FacingCanvas>();
    // The place is worked out on the canvas, so the canvas must face the viewer first.
    facing.Face();
    // Takes back the height that an earlier FitHeight set, or the panel could not follow its
    // content again.
    panel->Get<LayoutElement>()->preferred.y = -1;
    onPlacing();
    PanelPlace place = Place();
    FitHeight(place.MostHeight(panel->Size().x));
    auto corner = place.Find(panel->Size());
    panel->SetPivot(corner.pivot).SetPosition(corner.place);
    // The panel's middle, which the second Face works with: 440 wide with its left edge at 30
    // gives 250, with its right edge at -30 gives -250.
    facing.middle = corner.place.x + (0.5f - corner.pivot.x) * panel->Size().x;
    facing.Face();

    glm::vec4 radii(round);
    // Lower left is 0, upper left 1, upper right 2 and lower right 3, so a pivot of (1, 0) gives 3
    // - 0 = 3. The corner at the mark gets the tight radius.
    int fromLowerLeftClockwise = corner.pivot.x == 0 ? int(corner.pivot.y) : 3 - int(corner.pivot.y);
    if (corner.atMark) radii[fromLowerLeftClockwise] = tight;
    panel->Get<Plate>()->SetRadii(radii);
}

PanelPlace DescriptionHandler::Place() const { return {*mark, *Get<FacingCanvas>(), standsFree}; }

/// The panel is as high as its content. Where that is too high, text and marks scroll.
void DescriptionHandler::FitHeight(float most) {
    panel->LayOutNow();
    if (panel->Size().y <= most) return;
    // With room for 500, content of 700 is cut to 500. If its smallest height is 600, the panel
    // gets 600 and exceeds the room, since its parts accept no less.
    panel->Get<LayoutElement>()->preferred.y = std::max(most, LayoutGroup::WishOf(*panel, 1).smallest);
    panel->LayOutNow();
}

} // namespace lumora
