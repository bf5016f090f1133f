#include "learning/quiz/dialog/QuestionCanvas.h"

#include "foundation/ports/StateManager.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/canvases/ScreenEdges.h"
#include "ui/look/Look.h"
#include "xr/devices/XRManager.h"

namespace lumora {

QuestionCanvas& QuestionCanvas::Create(std::string name, Object& parent) {
    // Below films and pictures that a script opens over the whole view.
    Rectangle& place = Canvas::CreateOnScreen(std::move(name), Look::ScreenOrder::Question, &parent);
    place.Get<Canvas>()->sortingLayer = SortingLayer::GUI;
    place.GetObject().SetLayer(layer);
    auto& self = place.GetObject().Add<QuestionCanvas>();
    self.content = Rectangle::Create("Content", place);
    return self;
}

void QuestionCanvas::LateUpdate() {
    Canvas& canvas = *Get<Canvas>();
    canvas.SetEnabled(!StateManager::IsMenu() && !putAway);
    auto kind = XRManager::vrActive ? Canvas::Kind::World : Canvas::Kind::Screen;
    if (canvas.GetKind() != kind) canvas.SetKind(kind);
    XRManager::vrActive ? StandInWorld() : FitScreen();
}

void QuestionCanvas::StandInWorld() {
    float distance = ViewDistances::questionTargetDistance;
    Object& object = GetObject();
    object.SetLocalScale(ViewDistances::headsetUnit * distance);
    object.SetRotation(direction);
    object.SetPosition(object.Parent()->Position() + direction * glm::vec3(0, 0, distance));
    if (content->Position() != glm::vec2(0)) content->SetPosition({0, 0});
    content->GetObject().SetLocalScale(scale);
}

void QuestionCanvas::FitScreen() {
    // An upright window is as wide as a question with its margins. There the score and the menu stand above it.
    constexpr float margin = 24, uprightWidth = 600 + 2 * margin, bar = 56;
    PanelCanvas::FitScreen(*Get<Canvas>(), PanelCanvas::usualSize, uprightWidth);
    glm::vec2 screen = Get<Rectangle>()->Size(), size = glm::max(kept ? kept->Size() : glm::vec2(0), 1.0f);
    glm::vec2 taken = ScreenEdges::taken * screen, free = screen - taken, fromMiddle = onScreen * free / screen;
    float above = 0;
    if (free.x < free.y) {
        above = bar;
        free.y -= above;
        // What would stand at the left stands above.
        fromMiddle = {0, -onScreen.x * free.y / PanelCanvas::usualSize.x};
    }
    glm::vec2 room = (free - 2.0f * (margin + glm::abs(fromMiddle))) / size;
    float fitting = std::clamp(std::min(room.x, room.y), 0.1f * scale, scale);
    glm::vec2 place = fromMiddle + glm::vec2(-taken.x, taken.y - above) / 2.0f;
    if (aside) place.x = margin + (size.x * fitting - screen.x) / 2;
    content->GetObject().SetLocalScale(fitting);
    if (content->Position() != place) content->SetPosition(place);
}

} // namespace lumora
