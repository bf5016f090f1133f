#include "ui/keyboard/KeyboardPlace.h"

#include "engine/scene/World.h"
#include "engine/ui/Graphic.h"
#include "foundation/ports/ViewDistances.h"
#include "ui/widgets/VRInputField.h"
#include "xr/devices/XRManager.h"

namespace lumora {

namespace {

constexpr float keyboardGap = 24, keyboardMargin = 12;

/// Moves its rectangle up from the place that its owner has given it.
class LiftedPanel : public Component {
public:
    void MoveTo(float units) {
        Tween::Float(*this, "lift", lift, units, {.seconds = 0.15f, .ease = Ease::QuadInOut}, [this](float now) {
            Get<Rectangle>()->SetPosition(Get<Rectangle>()->Position() + glm::vec2(0, now - std::exchange(lift, now)));
        });
    }
    float lift = 0;
};

bool LiesOverScreen(const Rectangle& rectangle) {
    Canvas* canvas = Canvas::Of(rectangle.GetObject());
    return canvas && canvas->Outermost().GetKind() == Canvas::Kind::Screen;
}

glm::vec3 LowerMiddle(const Rectangle& rectangle, float lower = 0) {
    return rectangle.GetObject().ToWorld({rectangle.Local().Centre().x, rectangle.Local().min.y - lower, 0});
}

/// The outermost plate that ends not far below the field: at most two more rows and the buttons of a dialog.
Rectangle& PanelAround(Rectangle& field) {
    constexpr float near = 240, widest = 800;
    Rectangle* found = &field;
    for (Object* above = field.GetObject().Parent(); above; above = above->Parent()) {
        auto* plate = above->Get<Plate>();
        if (!plate || plate->Place().Size().x > widest) continue;
        float below = field.Local().min.y - field.GetObject().ToLocal(LowerMiddle(plate->Place())).y;
        if (below >= 0 && below <= near) found = &plate->Place();
    }
    return *found;
}

glm::vec3 EyesOfViewer() {
    if (auto* manager = XRManager::Instance()) return manager->rig.head->Position();
    return Camera::Main() ? Camera::Main()->GetObject().Position() : glm::vec3(0);
}

/// Moves a rectangle into the room; one that does not fit is put into the middle.
glm::vec2 KeptWithin(glm::vec2 middle, glm::vec2 size, const Rect& room) {
    glm::vec2 play = glm::max((room.size - size) / 2.0f - keyboardMargin, 0.0f);
    return glm::clamp(middle, room.Centre() - play, room.Centre() + play);
}

} // namespace

void KeyboardPlace::OnEnable() {
    // After the panels have followed the head.
    constexpr int order = 1;
    beforeRender = World::Get().At(
        Stage::Render, [this] { Follow(); }, order);
}

void KeyboardPlace::OnDisable() {
    beforeRender.End();
    Release();
}

void KeyboardPlace::Release() {
    Lift(0);
    if (held) held->rotationFollow.deadzone = ownDeadzone;
    held = nullptr;
}

void KeyboardPlace::StandAt(Rectangle& newTarget, std::optional<glm::vec3> anchor) {
    Release();
    // In degrees: a look at the outer keys must not make the panel follow the head.
    constexpr float patience = 75;
    held = newTarget.GetObject().GetAbove<PanelCanvas>();
    if (held)
        ownDeadzone = std::exchange(held->rotationFollow.deadzone, std::max(held->rotationFollow.deadzone, patience));
    target = newTarget;
    mayCover = !anchor;
    panel = anchor ? PanelAround(newTarget) : newTarget;
    lower = nearer = 0;
    if (anchor) {
        lower = std::max(panel->Local().min.y - panel->GetObject().ToLocal(*anchor).y, 0.0f);
        nearer = glm::distance(EyesOfViewer(), target->GetObject().Position()) - glm::distance(EyesOfViewer(), *anchor);
    }
    Follow();
    MakeRoom();
}

void KeyboardPlace::Follow() {
    if (!target || !panel) return;
    auto kind = XRManager::vrActive && !LiesOverScreen(*target) ? Canvas::Kind::World : Canvas::Kind::Screen;
    if (Get<Canvas>()->GetKind() != kind) Get<Canvas>()->SetKind(kind);
    kind == Canvas::Kind::World ? StandInWorld() : StandOnScreen();
    // In a window of another shape, a calculator may stand at the other place.
    bool isAlone = !letters.GetObject().Active();
    if (isAlone && std::exchange(room, Get<Rectangle>()->Size()) != Get<Rectangle>()->Size()) MakeRoom();
}

glm::vec2 KeyboardPlace::BesideOf(const Rect& box, glm::vec2 lettersAt) const {
    glm::vec2 half = calculator.Size() / 2.0f;
    if (!letters.GetObject().Active()) return {box.Max().x + keyboardGap + half.x, box.Centre().y};
    glm::vec2 corner = lettersAt + letters.Size() * glm::vec2(0.5f, -0.5f);
    return {std::max(corner.x, box.Max().x) + keyboardGap + half.x, corner.y + half.y};
}

void KeyboardPlace::StandInWorld() {
    glm::vec3 eyes = EyesOfViewer(), below = LowerMiddle(*panel, lower);
    // The keys are straight ahead, even for a field at the side of a wide panel.
    if (held) below = held->GetObject().ToWorld(held->GetObject().ToLocal(below) * glm::vec3(0, 1, 1));
    glm::vec3 way = below - eyes;
    // Below a tall page, the keys would be too low to look at.
    constexpr float steepest = 0.35f, nearest = 0.3f;
    if (mayCover) way.y = std::max(way.y, -steepest * glm::length(glm::vec2(way.x, way.z)));
    float far = std::max(glm::length(way), nearest), distance = std::max(far - nearer, nearest);
    Object& object = GetObject();
    object.SetLocalScale(ViewDistances::headsetUnit * distance);
    // The keys are upright like a panel, unless they are far above or below the eyes.
    constexpr float upright = 20;
    glm::vec3 angles = EulerAngles(LookRotation(way));
    float down = WrapSigned(angles.x);
    object.SetRotation(Euler(down - std::clamp(down, -upright, upright), angles.y, 0));
    object.SetPosition(eyes + Normalised(way) * distance);

    auto corners = panel->WorldCorners();
    glm::vec2 size = glm::vec2(glm::distance(corners[0], corners[3]), glm::distance(corners[0], corners[1])) /
                     (ViewDistances::headsetUnit * far);
    glm::vec2 lettersAt(0, -keyboardGap - letters.Size().y / 2);
    letters.SetPosition(lettersAt);
    auto* field = target->Get<VRInputField>();
    float side = field && field->calculatorAtLeft ? -1 : 1;
    calculator.SetPosition(BesideOf({{-size.x / 2, 0}, size}, lettersAt) * glm::vec2(side, 1));
}

Rect KeyboardPlace::OnScreen(const Rectangle& rectangle) const {
    glm::vec2 low(INFINITY), high(-INFINITY);
    for (glm::vec3 corner : rectangle.WorldCorners()) {
        if (!LiesOverScreen(rectangle) && Camera::Main()) corner = Camera::Main()->WorldToScreen(corner);
        if (!LiesOverScreen(rectangle) && corner.z <= 0) return {{0, Get<Rectangle>()->Local().min.y}, {0, 0}};
        glm::vec2 point = GetObject().ToLocal({corner.x, corner.y, 0});
        low = glm::min(low, point);
        high = glm::max(high, point);
    }
    return {low, high - low};
}

void KeyboardPlace::StandOnScreen() {
    glm::vec2 shape = Get<Rectangle>()->Size();
    Get<Canvas>()->SetReference({1280, 720}, shape.x * 720 < shape.y * 1280 ? 0 : 1);
    const Rect& screen = Get<Rectangle>()->Local();
    Rect box = OnScreen(*panel), field = OnScreen(*target);
    const Rectangle& below = Below();
    glm::vec2 half = below.Size() / 2.0f;
    glm::vec2 at = KeptWithin({box.Centre().x, box.min.y - lower - keyboardGap - half.y}, below.Size(), screen);
    if (!mayCover && at.y + half.y > field.min.y && at.y - half.y < field.Max().y)
        at = KeptWithin({at.x, field.Max().y + keyboardGap + half.y}, below.Size(), screen);
    if (&below == &calculator) return void(calculator.SetPosition(glm::round(at)));

    glm::vec2 beside = KeptWithin(BesideOf(box, at), calculator.Size(), screen);
    if (calculator.GetObject().Active())
        at.x = std::min(at.x, beside.x - calculator.Size().x / 2 - keyboardGap - half.x);
    letters.SetPosition(glm::round(at));
    calculator.SetPosition(glm::round(beside));
}

/// A tour's own interface stays where its author has put it.
bool KeyboardPlace::CanMove() const {
    return panel != target && LiesOverScreen(*panel) &&
           Canvas::Of(panel->GetObject())->sortingLayer == SortingLayer::GUI;
}

const Rectangle& KeyboardPlace::Below() const {
    if (letters.GetObject().Active() || !CanMove()) return letters;
    glm::vec2 screen = Get<Rectangle>()->Size(), needed = calculator.Size() + keyboardGap + keyboardMargin;
    Rect box = OnScreen(*panel);
    bool fitsBeside = box.Max().x + needed.x <= Get<Rectangle>()->Local().Max().x;
    return fitsBeside || box.size.y + needed.y > screen.y ? letters : calculator;
}

/// Moves the panel up.
void KeyboardPlace::MakeRoom() {
    if (!CanMove()) return;
    const Rectangle& below = Below();
    if (!below.GetObject().Active()) return Lift(0);
    const Rect& screen = Get<Rectangle>()->Local();
    Rect box = OnScreen(*panel);
    float lacking = screen.min.y + keyboardMargin + below.Size().y + keyboardGap - box.min.y;
    float more = std::min(lacking, screen.Max().y - keyboardMargin - box.Max().y) * panel->Size().y / box.size.y;
    Lift(std::max(panel->GetObject().GetOrAdd<LiftedPanel>().lift + more, 0.0f));
}

void KeyboardPlace::Lift(float units) {
    if (auto* lifted = panel ? panel->Get<LiftedPanel>() : nullptr) lifted->MoveTo(units);
}

} // namespace lumora
