#include "ui/headset/ControllerLooks.h"

#include "ui/look/Look.h"
#include "xr/controllers/ControllerButtonAnimator.h"
#include "xr/controllers/ControllerTooltips.h"
#include "xr/controllers/MetaControllerAnimator.h"
#include "xr/controllers/Tubes.h"

namespace lumora {

namespace {

/// Builds a controller. Its measures are in millimetres, and those of the right controller: the left one is its mirror
/// image.
class ControllerMaker {
public:
    ControllerMaker(Object& parent, Side hand) : hand(hand), model(Object::Create("Controller", parent)) {
        model.SetLocalScale(0.001f);
        AddTooltips();
    }

    void MakeWithStick(bool ringed) {
        Tubes body;
        body.AddDisc(At(0, -24, -36), 32, 20)
            .AddRounded({{At(0, -23, -48), 18}, {At(0, -48, -84), 19.5f}, {At(0, -74, -122), 15}});
        AddPart("Body", body, Look::white);
        AddPart("Face", Tubes().AddDisc(At(0, -7, -36), 27, 4), Look::rise);
        if (ringed)
            AddPart("Ring", Tubes().AddRing(42, 9), Look::white, At(0, 12, -14)).SetLocalRotation(Euler(-48, 0, 0));

        auto& moving = model.Add<MetaControllerAnimator>(hand);
        moving.button1 = AddButton("First", At(-1, -4, -53), 5.5f);
        moving.button2 = AddButton("Second", At(-14, -4, -41), 5.5f);
        if (hand == Side::Left) moving.button3 = AddButton("Menu", At(17, -5, -48), 3.5f);
        moving.trigger = AddTrigger(At(0, -20, -16));
        moving.grip = AddGrip(At(-16, -38, -70), At(-16, -49, -86));
        // The stick consists of two objects, one for each axis.
        Object& socket =
            AddPart("Socket", Tubes().AddRounded({{{0, -2, 0}, 7}, {{0, -1, 0}, 7}}), Look::deep, At(7, -4, -27));
        Object& stick = AddPart("Stick", Tubes().AddDisc({0, 0, 0}, 3, 11).AddDisc({0, 10, 0}, 8.5f, 4), Look::edge);
        stick.SetParent(&socket, false);
        moving.joyX = {socket, {}, {0, 0, -25}};
        moving.joyY = {stick, {}, {25, 0, 0}};

        AddLabel(hand == Side::Left ? "ButtonLabelX" : "ButtonLabelA", {3, -55}, 46);
        AddLabel(hand == Side::Left ? "ButtonLabelY" : "ButtonLabelB", {-20, -41}, -46);
        AddStickAndTriggerLabels(-27, -6);
    }

    void MakeWand() {
        Tubes body;
        body.AddDisc(At(0, -26, -62), 27, 22)
            .AddRounded({{At(0, -22, -36), 15}, {At(0, -22, -80), 18}, {At(0, -32, -170), 15}});
        AddPart("Body", body, Look::edge);
        AddPart("Ring", Tubes().AddRing(24, 15), Look::edge, At(0, -26, -10)).SetLocalRotation(Euler(40, 0, 0));

        auto& moving = model.Add<ControllerButtonAnimator>(hand);
        moving.thumbstickButton = {AddPart("Pad", Tubes().AddDisc({0, 0, 0}, 19, 4), Look::ink, At(0, -6, -65)),
                                   {0, -1.5f, 0}};
        moving.secondaryButton = AddButton("Menu", At(0, -6, -40), 3.5f);
        moving.triggerButton = AddTrigger(At(0, -32, -52));
        moving.gripButton = AddGrip(At(-15, -25, -96), At(-14, -27, -116));

        AddLabel(hand == Side::Left ? "ButtonLabelY" : "ButtonLabelB", {-4, -40}, -46);
        AddStickAndTriggerLabels(-65, -48);
    }

private:
    glm::vec3 At(float outward, float up, float forward) const { return {Outward() * outward, up, forward}; }
    float Outward() const { return hand == Side::Left ? -1 : 1; }

    Object& AddPart(const char* name, Tubes shape, const Colour& colour, glm::vec3 place = {}) {
        Object& part = Object::Create(name, model);
        part.SetLocalPosition(place);
        auto& drawn = part.Add<MeshRenderer>();
        drawn.mesh = std::make_shared<Mesh>(std::move(shape.data));
        drawn.material = Tubes::Surface(colour);
        return part;
    }
    ControllerPart AddButton(const char* name, glm::vec3 place, float radius) {
        return {AddPart(name, Tubes().AddDisc({0, 0, 0}, radius, 4), Look::mist, place), {0, -2, 0}};
    }
    ControllerPart AddTrigger(glm::vec3 hinge) {
        Tubes shape = Tubes().AddRounded({{{0, 0, 0}, 8}, {{0, -10, 3}, 7.5f}, {{0, -19, 8}, 6}});
        return {AddPart("Trigger", shape, Look::sun, hinge), {}, {28, 0, 0}};
    }
    ControllerPart AddGrip(glm::vec3 from, glm::vec3 to) {
        return {AddPart("Grip", Tubes().AddRounded({{from, 7}, {to, 7}}), Look::rise), At(3, 0, 0)};
    }

    /// Adds the labels in the plane of the buttons, a little above them.
    void AddTooltips() {
        Object& holder = Object::Create("Tooltips", model);
        holder.SetLocalPosition({0, 2, 0});
        holder.SetLocalRotation(Euler(90, 0, 0));
        labels = &Canvas::CreateInWorld("Canvas", {0, 0}, labelUnit, &holder);
        labels->Get<Canvas>()->sortingLayer = SortingLayer::GUI;
        labels->Get<Canvas>()->order = Look::ScreenOrder::InHand;
        auto& group = labels->GetObject().Add<CanvasGroup>();
        group.alpha = 0;
        group.blocksRays = false;
        model.Add<ControllerTooltips>().tooltipCanvas = group;
    }

    void AddStickAndTriggerLabels(float stick, float trigger) {
        std::string side = hand == Side::Left ? "Left" : "Right";
        AddLabel("JoystickLabel" + side, {16, stick}, 46);
        AddLabel("TriggerLabel" + side, {-22, std::max(trigger, -20.0f)}, -46);
    }

    /// Adds a line from a part, outward and forward, to a plate that begins at `plateAt`.
    void AddLabel(std::string name, glm::vec2 part, float plateAt) {
        constexpr float height = 28, inset = 12, lineWidth = 2;
        float from = Outward() * part.x / labelUnit, to = Outward() * plateAt / labelUnit;
        Rectangle& label = Rectangle::Create(std::move(name), *labels).SetPosition({0, part.y / labelUnit});
        Rectangle& line = Rectangle::Create("Line", label, {std::abs(to - from), lineWidth});
        Look::AddPlate(line.SetPosition({(from + to) / 2, 0}), 0, Look::sun);
        LineLayout& row = Look::AddRow("Plate", label);
        row.padding = {inset, 0, inset, 0};
        row.GetObject().Add<FitContent>().width = true;
        Rectangle& plate = row.Get<Rectangle>()->SetPivot({to < 0 ? 1 : 0, 0.5f}).SetPosition({to, 0});
        Look::AddSmallPlate(plate.SetSizeOffset({0, height}));
        Look::AddText("Text", plate, {}, Look::small);
    }

    /// Letters are as large as a panel's, seen at the length of a bent arm.
    static constexpr float labelUnit = 0.6f;
    Side hand;
    Object& model;
    Rectangle* labels = nullptr;
};

} // namespace

void BuildControllerModel(Object& parent, Side hand, ControllerShape shape) {
    ControllerMaker maker(parent, hand);
    shape == ControllerShape::Wand ? maker.MakeWand() : maker.MakeWithStick(shape == ControllerShape::Ringed);
}

} // namespace lumora
