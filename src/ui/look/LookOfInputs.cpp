/*
 * Builds the controls that take input: switches, answers to choose, dropdown lists, sliders, text
 * fields and scroll bars. The builders lay out plates and labels as parts, then hand them to the
 * widget component on the same rectangle. Apart from the scroll bar, they also give the widget a
 * colour for each of its states, partly from the edition's Customization. Borders are not covered
 * by those colours, so they follow handlers on the widget's events, which hold references to the
 * plates. A switch's knob is moved by a component of its own that compares itself with the toggle
 * in each late update.
 */
#include "foundation/edition/Customization.h"
#include "ui/look/Look.h"
#include "ui/widgets/PasteToInputfield.h"

namespace lumora::Look {

namespace {

using State = Selectable::State;

/// Shows whether a switch is on, whoever has set that: by the side of its knob and, under a pointer, by filling it.
class SwitchKnob : public Component {
public:
    // In a switch 56 wide the knob stands at x = 6 when off and at 6 + 24 = 30 when on. There it
    // ends at 50, which leaves the same 6 free at the right.
    static constexpr float size = 20, aside = 6, way = 24;
    SwitchKnob(Toggle& toggle, Plate& track, const StateColours& colours)
        : toggle(toggle), track(track), colours(colours) {}
    // An empty `shown` equals neither on nor off, so the next LateUpdate places the knob afresh.
    void OnEnable() override { shown.reset(); }
    void LateUpdate() override {
        if (shown == toggle.IsOn()) return;
        // Must be read before `shown` is set: while that is empty the knob jumps to its side in 0
        // seconds, and only later changes slide.
        TweenOptions slide{.seconds = shown ? 0.15f : 0, .ease = Ease::QuadInOut};
        shown = toggle.IsOn();
        Rectangle& place = *Get<Rectangle>();
        Tween::Float(*this, "side", place.Position().x, aside + (*shown ? way : 0), slide, [&place](float x) {
            place.SetPosition({x, 0});
        });
        Fill(*shown);
    }

private:
    void Fill(bool on) {
        // `clear` is the highlighted colour without opacity, so between rest and highlight only
        // the opacity of the track differs. At rest the track is clear whether on or off, and the
        // knob's side alone tells the state.
        Colour clear(glm::vec3(colours.highlighted), 0), onGround = on ? ink : white;
        toggle.AddColours(track, {clear, on ? colours.highlighted : clear, on ? colours.pressed : clear, clear, clear});
        toggle.AddColours(*Get<Plate>(), {colours.normal, onGround, onGround, colours.selected, colours.disabled});
    }

    Toggle& toggle;
    Plate& track;
    StateColours colours;
    std::optional<bool> shown;
};

/// Gives the border, 2 wide, the colours of the control's states. The ground has them by itself.
void AddBorderStates(Selectable& control, Plate& plate, const StateColours& colours) {
    // The colours are captured by value because the handler outlives this call.
    auto show = [&plate, colours](State state) { plate.SetBorder(2, colours.In(state)); };
    control.onState.Add(plate, show);
    // Colours the border for the present state, without waiting for the first change.
    show(control.CurrentState());
}

// Adds a part that is only looked at. It is no target for pointers, so they meet the control's
// ground instead. It has no colour until the caller gives it a tint, a border or state colours.
Plate& AddSign(std::string objectName, Rectangle& parent, float size, float radius) {
    Plate& plate = AddPlate(Rectangle::Create(std::move(objectName), parent, glm::vec2(size)), radius, none);
    plate.pointerTarget = false;
    return plate;
}

/// The colours for texts and icons on a ground that lights up.
StateColours WordsOnGround() { return {white, ink, ink, white, edge}; }

Toggle& AddListRow(Object& list, const std::string& words) {
    // Counted before the row is created, so the first row is Option0.
    std::string objectName = fmt::format("Option{}", list.Children().size());
    Rectangle& place = Rectangle::Create(std::move(objectName), list);
    Plate& ground = AddPlate(place, 12, none);
    Label& label = AddText("Text", place, {}, OneLine(name));
    // The option's words are set directly, since AddText would also accept a term and translate
    // it.
    label.SetText(words);
    label.SetWeight(FontWeight::Medium);
    // The 40 at the right hold the tick: 12 of margin, 20 for the sign and 8 between it and the
    // text.
    label.Place().Fill(12, 0, 40, 0);
    Label& tick = AddIcon("Tick", place, Icon::tick, 20);
    tick.Place().Pin({1, 0.5f}, {-12, 0}, glm::vec2(20));

    auto& row = place.GetObject().Add<VRToggle>();
    row.sendToRemote = false;
    row.SetMark(&tick.GetObject());
    row.AddColours(ground, Customization::Get().colorSettings.galleryMenuButtons);
    row.AddColours(label, WordsOnGround());
    row.AddColours(tick, WordsOnGround());
    return row;
}

/// Adds a list that covers the things below the button. A long list gets more columns, to the left.
Rectangle& AddList(Rectangle& button, float width) {
    constexpr float inset = 8;
    // The list's top right corner hangs 8 below the button's bottom right corner. With its pivot
    // at the right, it grows to the left and downwards.
    Rectangle& list =
        Rectangle::Create("List", button).SetAnchors({1, 0}, {1, 0}).SetPivot({1, 1}).SetPosition({0, -8});
    AddPanel(list);
    auto& grid = list.GetObject().Add<GridLayout>();
    // With one column, the cell and the inset of 8 on both sides add up to the button's width.
    grid.cell = {width - 2 * inset, 48};
    grid.gap = glm::vec2(4);
    grid.padding = glm::vec4(inset);
    grid.columnFirst = true;
    auto& fit = list.GetObject().Add<FitContent>();
    fit.width = fit.height = true;
    // A canvas of its own, one step above that of the button, draws the list over neighbours that
    // were added later. It takes the same layer, as the order counts within a layer.
    if (Canvas* above = Canvas::Of(button.GetObject())) {
        auto& canvas = list.GetObject().Add<Canvas>();
        canvas.sortingLayer = above->sortingLayer;
        canvas.order = above->order + 1;
        canvas.OverrideSorting(true);
    }
    return list;
}

/// The sign at the end of a field that pastes. Keys skip it: they can paste by themselves, and go from field to field.
struct PasteSign : Button {
    explicit PasteSign(const InputField& field) : field(field) {}
    bool TakesKeys() const override { return false; }
    // Follows the field, so that nothing can be pasted into one that is disabled. The comparison
    // limits SetInteractable to real changes.
    void Update() override {
        if (CanInteract() != field.CanInteract()) SetInteractable(field.CanInteract());
        Button::Update();
    }
    const InputField& field;
};

void AddPasteSign(Rectangle& place, InputField& field) {
    Rectangle& area = Rectangle::Create("Paste", place).Pin({1, 0.5f}, {-6, 0}, glm::vec2(48));
    // An invisible ground that makes the whole square of 48 a target, not just the icon of 24.
    AddPlate(area, 0, none);
    auto& sign = area.GetObject().Add<PasteSign>(field);
    sign.AddColours(AddIcon("Icon", area, Icon::paste, 24), {mist, sun, ember, mist, edge});
    // The PasteToInputfield is added once, when the handler is made, and each click uses it again.
    // The field is activated even if nothing was pasted, so that the user can go on typing.
    sign.onClick.Add(field, [&field, &paste = area.GetObject().Add<PasteToInputfield>(field)] {
        // Pasting from an empty clipboard would only clear the field.
        if (!Input::Source().Clipboard().empty()) paste.PasteFromClipboard();
        field.Activate();
    });
}

} // namespace

VRToggle& AddSwitch(std::string objectName, Rectangle& parent) {
    constexpr float width = 56, height = 32;
    Rectangle& place = Rectangle::Create(std::move(objectName), parent, {width, height});
    place.GetObject().Add<LayoutElement>().preferred = {width, height};
    Plate& track = AddPlate(place, height / 2, none);
    track.targetPadding = 8; // pointers meet it over the height of a button
    Plate& knob = AddSign("Knob", place, SwitchKnob::size, SwitchKnob::size / 2);
    knob.Place().Pin({0, 0.5f}, {SwitchKnob::aside, 0}, glm::vec2(SwitchKnob::size));

    auto& toggle = place.GetObject().Add<VRToggle>();
    toggle.ringRadius = height / 2;
    // A copy, so the edition's own settings keep their selected colour.
    StateColours colours = Customization::Get().colorSettings.settingsToggles;
    colours.selected = Customization::Get().colorSettings.mainColor;
    knob.GetObject().Add<SwitchKnob>(toggle, track, colours);
    AddBorderStates(toggle, track, colours);
    return toggle;
}

VRToggle& AddAnswer(std::string objectName, Rectangle& parent, std::string_view words, bool isRadio) {
    constexpr float height = 56, side = 16, ringSize = 24, dotSize = 12;
    LineLayout& row = AddRow(std::move(objectName), parent, 14);
    row.padding = {side, 8, side, 8};
    // A least height, not a fixed one: two lines of 26 with the padding of 8 above and below need
    // 68, and the row may grow to that.
    row.GetObject().Add<LayoutElement>().smallest.y = height;
    Rectangle& place = *row.Get<Rectangle>();
    Plate& ground = AddPlate(place, 12, rise);
    // The radius makes the shape: 12 on a size of 24 is a circle for a radio answer, 6 a box with
    // round corners. The dot inside follows the same choice.
    Plate& ring = AddSign("Ring", place, ringSize, isRadio ? ringSize / 2 : 6);
    Plate& dot = AddSign("Dot", ring.Place(), dotSize, isRadio ? dotSize / 2 : 2);
    Label& label = AddText("Text", place, words, text);

    auto& toggle = place.GetObject().Add<VRToggle>();
    toggle.isRadio = isRadio;
    toggle.SetMark(&dot.GetObject());
    auto& colours = Customization::Get().colorSettings;
    StateColours grounds = colours.questionToggleColors;
    // A disabled answer loses its ground and gets an outline instead, from the handler on `ground`
    // below.
    grounds.disabled = none;
    StateColours signs{mist, ink, ink, colours.questionToggleGraphic, edge};
    toggle.AddColours(ground, grounds);
    toggle.AddColours(dot, signs);
    toggle.AddColours(label, {white, ink, ink, white, edge});
    AddBorderStates(toggle, ring, signs);
    toggle.onState.Add(ground, [&ground](State state) { ground.SetBorder(state == State::Disabled ? 2 : 0, rise); });
    return toggle;
}

Dropdown& AddDropdown(std::string objectName, Rectangle& parent, float width) {
    constexpr float height = 48, side = 20;
    constexpr size_t mostRows = 8;
    Rectangle& place = Rectangle::Create(std::move(objectName), parent, {width, height});
    place.GetObject().Add<LayoutElement>().preferred = {width, height};
    Plate& ground = AddPlate(place, 12, rise);
    Label& label = AddText("Text", place, {}, OneLine(name));
    // The 52 at the right are the margin of 20, the icon of 24 and a gap of 8.
    label.Place().Fill(side, 0, 2 * side + 12, 0);
    Label& icon = AddIcon("Icon", place, Icon::down, 24);
    icon.Place().Pin({1, 0.5f}, {-side, 0}, glm::vec2(24));

    auto& dropdown = place.GetObject().Add<Dropdown>();
    StateColours grounds = Customization::Get().colorSettings.settingsButtons;
    grounds.disabled = none;
    dropdown.AddColours(ground, grounds);
    dropdown.AddColours(label, WordsOnGround());
    dropdown.AddColours(icon, WordsOnGround());
    dropdown.onState.Add(ground, [&ground](State state) { ground.SetBorder(state == State::Disabled ? 2 : 0, rise); });
    dropdown.SetParts(label, AddList(place, width), [](Object& list, const std::string& words) -> Toggle& {
        // Runs before the new row is added: with 0 to 7 rows present there is one column, and the
        // ninth option, which finds 8, opens the second.
        list.Get<GridLayout>()->columns = int(list.Children().size() / mostRows) + 1;
        return AddListRow(list, words);
    });
    return dropdown;
}

VRSlider& AddSlider(std::string objectName, Rectangle& parent, float width) {
    constexpr float height = 48, thickness = 6, headSize = 24;
    Rectangle& place = Rectangle::Create(std::move(objectName), parent, {width, height});
    place.GetObject().Add<LayoutElement>().preferred = {width, height};
    // The invisible ground takes the pointers for all parts. It reaches 12 beyond the edges, half
    // the head's size, so a head that stands at an end can still be grasped.
    AddPlate(place, 0, none).targetPadding = headSize / 2;
    // The size of 0 is only a start: the anchors stretch the line over the slider's width, at half
    // its height, and the offset makes it 6 high.
    auto addLine = [&](const char* part) -> Plate& {
        Plate& line = AddSign(part, place, 0, thickness / 2);
        line.Place().SetAnchors({0, 0.5f}, {1, 0.5f}).SetSizeOffset({0, thickness});
        return line;
    };
    addLine("Track").SetTint(edge);
    Plate &fill = addLine("Fill"), &head = AddSign("Head", place, headSize, headSize / 2);

    auto& slider = place.GetObject().Add<VRSlider>();
    slider.SetParts(&fill.Place(), &head.Place());
    const Colour& main = Customization::Get().colorSettings.mainColor;
    slider.AddColours(fill, {main, main, main, main, edge});
    slider.AddColours(head, {main, white, ember, main, edge});
    return slider;
}

VRInputField& AddField(std::string objectName, Rectangle& parent, float width, std::string_view placeholder) {
    constexpr float height = 48, side = 18, caret = 2, wide = 200;
    Rectangle& place = Rectangle::Create(std::move(objectName), parent, {width, height});
    place.GetObject().Add<LayoutElement>().preferred = {width, height};
    Plate& ground = AddPlate(place, 12, deep);
    // Text begins 18 from the left: 16 up to the view and 2 within it, which keep room for the
    // caret inside the clipped area. In a field at least 200 wide the view ends 50 before the
    // right edge, clear of the paste icon, which begins at 42.
    Rectangle& window =
        Rectangle::Create("View", place).Fill(side - caret, 0, width >= wide ? height + caret : side - caret, 0);
    window.GetObject().Add<Clip>();
    Label& hint = AddText("Placeholder", window, placeholder, text, mist);
    Label& label = AddText("Text", window, {}, text);
    // Both get the same inset, so typed text starts just where the placeholder stood.
    for (Label* each : {&hint, &label}) each->Place().Fill(caret, 0, caret, 0);

    auto& field = place.GetObject().Add<VRInputField>();
    field.SetParts(label, &hint);
    auto& colours = Customization::Get().colorSettings;
    field.caretColour = colours.mainColor;
    field.AddColours(ground, colours.settingsInputFields);
    // The sign is a child of the field, not of the view, which would clip it.
    if (width >= wide) AddPasteSign(place, field);
    ground.SetBorder(2, edge);
    // The border marks the field that is being typed in, until onEndEdit gives it back its usual
    // colour.
    field.onSelected.Add(ground, [&ground, typing = colours.mainColor](auto&) { ground.SetBorder(2, typing); });
    field.onEndEdit.Add(ground, [&ground](auto&) { ground.SetBorder(2, edge); });
    return field;
}

ScrollBar& AddScrollBar(Rectangle& view) {
    constexpr float width = 6, aside = 9;
    Rectangle& track = Rectangle::Create("Bar", view);
    // The bar stands outside the view, 9 from its right edge, 6 wide and as high as the view.
    track.SetAnchors({1, 0}, {1, 1}).SetPivot({0, 0.5f}).SetPosition({aside, 0}).SetSizeOffset({width, 0});
    // With 9 more on both sides, pointers meet the thin bar over a width of 24, just up to the
    // edge of the view.
    AddPlate(track, width / 2, rise).targetPadding = aside;
    auto& bar = track.GetObject().Add<ScrollBar>();
    Rectangle& head = Rectangle::Create("Head", track);
    AddPlate(head, width / 2, mist).pointerTarget = false;
    bar.SetHead(head);
    // Starts hidden, as nothing is known to scroll yet.
    track.GetObject().SetActive(false);
    return bar;
}

} // namespace lumora::Look
