#include "media/films/SliderFillHandler.h"

#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "engine/ui/PointerPlace.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/GuidedSession.h"
#include "ui/look/Look.h"

namespace lumora {

static const bool sliderClickAdded =
    MethodTable::AddRepeatable<SliderFillHandler>("SliderClicked", [](SliderFillHandler& line, std::string_view text) {
        line.SliderClicked(float(std::clamp(ReadNumber(text).value_or(0), 0.0, 1.0)));
    });

SliderFillHandler& SliderFillHandler::Build(Rectangle& parent) {
    constexpr float height = 48, thickness = 6, headSize = 24;
    const Colour& main = Customization::Get().colorSettings.mainColor;
    Rectangle& place = Rectangle::Create("Time", parent, {0, height});
    place.GetObject().Add<LayoutElement>().preferred.y = height;
    Look::AddPlate(place, 0, Look::none);
    auto& line = place.GetObject().Add<SliderFillHandler>();
    auto addPart = [&](const char* name, const Colour& colour) -> Rectangle& {
        Rectangle& part = Rectangle::Create(name, place).SetAnchors({0, 0.5f}, {1, 0.5f}).SetSizeOffset({0, thickness});
        Look::AddPlate(part, thickness / 2, colour).pointerTarget = false;
        return part;
    };
    addPart("Track", Look::edge);
    line.loadedPart = addPart("Loaded", Look::mist);
    Rectangle& played = addPart("Played", main);
    Rectangle& head = Rectangle::Create("Head", place, glm::vec2(headSize));
    Look::AddPlate(head, headSize / 2, main);
    line.SetParts(&played, &head);

    line.tip = Rectangle::Create("Tip", place).Pin({0, 1}, {0, 14}, {64, 36}).SetPivot({0.5f, 0});
    Look::AddSmallPlate(*line.tip).pointerTarget = false;
    line.tipText = Look::AddText("Text", *line.tip, {}, Look::small, Look::white, AlignX::Centre);
    line.tipText->SetWeight(FontWeight::Bold);
    line.tip->GetObject().SetActive(false);
    line.onChanged.Add(line, [&line](float value) { line.held ? line.onSeek(value, false) : line.Settle(); });
    return line;
}

void SliderFillHandler::Show(float played, float loaded) {
    if (!held) SetValue(played, false);
    if (loaded != loadedPart->AnchorMax().x) loadedPart->SetAnchors({0, 0.5f}, {loaded, 0.5f});
}

void SliderFillHandler::OnDisable() {
    VRSlider::OnDisable();
    if (tip) tip->GetObject().SetActive(false);
    LetGo();
}

void SliderFillHandler::OnPointerMove(PointerEvent& event) {
    constexpr float margins = 32;
    VRSlider::OnPointerMove(event);
    auto fraction = FractionIn(*Get<Rectangle>(), event);
    if (!fraction || !timeAt) return;
    tip->GetObject().SetActive(true);
    tipText->SetText(timeAt(fraction->x));
    tip->SetAnchors({fraction->x, 1}, {fraction->x, 1}).SetSizeOffset({tipText->SizeFor(0).x + margins, tip->Size().y});
}

void SliderFillHandler::OnPointerExit(PointerEvent& event) {
    VRSlider::OnPointerExit(event);
    // The film may have ended under the pointer, and the plate with it.
    if (tip) tip->GetObject().SetActive(false);
}

void SliderFillHandler::OnPointerDown(PointerEvent& event) {
    if (event.button == MouseButton::Left && CanInteract() && !std::exchange(held, true)) onHeld(true);
    VRSlider::OnPointerDown(event);
}

void SliderFillHandler::OnPointerUp(PointerEvent& event) {
    VRSlider::OnPointerUp(event);
    if (held) Settle();
    LetGo();
}

void SliderFillHandler::LetGo() {
    if (std::exchange(held, false)) onHeld(false);
}

void SliderFillHandler::Settle() {
    SliderClicked(Value());
    if (sendToRemote)
        GuidedSession::Get().SendClick("SliderClicked", GetObject(), Type().name, "SliderClicked",
                                       WriteNumber(Value()));
}

} // namespace lumora
