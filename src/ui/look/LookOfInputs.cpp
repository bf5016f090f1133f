#include "foundation/edition/Customization.h"
#include "ui/look/Look.h"

namespace lumora::Look {

namespace {

using State = Selectable::State;

/// Keeps a switch's knob on the side that its toggle says, whoever has set it.
class SwitchKnob : public Component {
public:
    static constexpr float size = 20, aside = 6, way = 24;
    explicit SwitchKnob(const Toggle& toggle) : toggle(toggle) {}
    void OnEnable() override { shown.reset(); }
    void LateUpdate() override {
        if (shown == toggle.IsOn()) return;
        TweenOptions slide{.seconds = shown ? 0.15f : 0, .ease = Ease::QuadInOut};
        shown = toggle.IsOn();
        Rectangle& place = *Get<Rectangle>();
        Tween::Float(*this, "side", place.Position().x, aside + (*shown ? way : 0), slide, [&place](float x) {
            place.SetPosition({x, 0});
        });
    }

private:
    const Toggle& toggle;
    std::optional<bool> shown;
};

/// A border of 2 that follows the control's states, as its ground does by itself.
void AddBorderStates(Selectable& control, Plate& plate, const StateColours& colours) {
    auto show = [&plate, colours](State state) { plate.SetBorder(2, colours.In(state)); };
    control.onState.Add(plate, show);
    show(control.CurrentState());
}

Plate& AddSign(std::string objectName, Rectangle& parent, float size, float radius) {
    Plate& plate = AddPlate(Rectangle::Create(std::move(objectName), parent, glm::vec2(size)), radius, none);
    plate.pointerTarget = false;
    return plate;
}

} // namespace

VRToggle& AddSwitch(std::string objectName, Rectangle& parent) {
    constexpr float width = 56, height = 32;
    Rectangle& place = Rectangle::Create(std::move(objectName), parent, {width, height});
    place.GetObject().Add<LayoutElement>().preferred = {width, height};
    Plate& track = AddPlate(place, height / 2, none);
    track.targetPadding = 8; // as high as a button
    Plate& knob = AddSign("Knob", place, SwitchKnob::size, SwitchKnob::size / 2);
    knob.Place().Pin({0, 0.5f}, {SwitchKnob::aside, 0}, glm::vec2(SwitchKnob::size));

    auto& toggle = place.GetObject().Add<VRToggle>();
    toggle.ringRadius = height / 2;
    knob.GetObject().Add<SwitchKnob>(toggle);
    StateColours colours = Customization::Get().colorSettings.settingsToggles;
    colours.selected = Customization::Get().colorSettings.mainColor;
    Colour clear(glm::vec3(colours.highlighted), 0);
    toggle.AddColours(track, {clear, colours.highlighted, colours.pressed, clear, clear});
    toggle.AddColours(knob, {colours.normal, ink, ink, colours.selected, colours.disabled});
    AddBorderStates(toggle, track, colours);
    return toggle;
}

VRToggle& AddAnswer(std::string objectName, Rectangle& parent, std::string_view words, bool isRadio) {
    constexpr float height = 56, side = 16, ringSize = 24, dotSize = 12;
    LineLayout& row = AddRow(std::move(objectName), parent, 14);
    row.padding = {side, 8, side, 8};
    row.GetObject().Add<LayoutElement>().smallest.y = height;
    Rectangle& place = *row.Get<Rectangle>();
    Plate& ground = AddPlate(place, 12, rise);
    Plate& ring = AddSign("Ring", place, ringSize, isRadio ? ringSize / 2 : 6);
    Plate& dot = AddSign("Dot", ring.Place(), dotSize, isRadio ? dotSize / 2 : 2);
    Label& label = AddText("Text", place, words, text);

    auto& toggle = place.GetObject().Add<VRToggle>();
    toggle.isRadio = isRadio;
    toggle.SetMark(&dot.GetObject());
    auto& colours = Customization::Get().colorSettings;
    StateColours grounds = colours.questionToggleColors;
    grounds.disabled = none;
    StateColours signs{mist, ink, ink, colours.questionToggleGraphic, edge};
    toggle.AddColours(ground, grounds);
    toggle.AddColours(dot, signs);
    toggle.AddColours(label, {white, ink, ink, white, edge});
    AddBorderStates(toggle, ring, signs);
    toggle.onState.Add(ground, [&ground](State state) { ground.SetBorder(state == State::Disabled ? 2 : 0, rise); });
    return toggle;
}

VRInputField& AddField(std::string objectName, Rectangle& parent, float width, std::string_view placeholder) {
    constexpr float height = 48, side = 18, caret = 2;
    Rectangle& place = Rectangle::Create(std::move(objectName), parent, {width, height});
    place.GetObject().Add<LayoutElement>().preferred = {width, height};
    Plate& ground = AddPlate(place, 12, deep);
    Rectangle& window = Rectangle::Create("View", place).Fill(side - caret, 0, side - caret, 0);
    window.GetObject().Add<Clip>();
    Label& hint = AddText("Placeholder", window, placeholder, text, mist);
    Label& label = AddText("Text", window, {}, text);
    for (Label* each : {&hint, &label}) each->Place().Fill(caret, 0, caret, 0);

    auto& field = place.GetObject().Add<VRInputField>();
    field.SetParts(label, &hint);
    auto& colours = Customization::Get().colorSettings;
    field.caretColour = colours.mainColor;
    field.AddColours(ground, colours.settingsInputFields);
    ground.SetBorder(2, edge);
    field.onSelected.Add(ground, [&ground, typing = colours.mainColor](auto&) { ground.SetBorder(2, typing); });
    field.onEndEdit.Add(ground, [&ground](auto&) { ground.SetBorder(2, edge); });
    return field;
}

} // namespace lumora::Look
