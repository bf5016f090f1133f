/*
 * Finds or makes the label on which a probe shows its text. A probe whose object has a Label uses
 * that one; otherwise the constructor adds a row to a column that such probes share. The column is
 * looked up by its path in the scene, so the first probe that needs it builds it and no probe owns
 * it.
 */
#include "services/diagnostics/ProbeText.h"

#include "engine/scene/World.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/look/Look.h"

namespace lumora {

static Rectangle& ProbeColumn() {
    constexpr glm::vec2 corner{24, -104};
    // The path repeats the names given below; if they differed, each probe would build its own
    // canvas.
    if (Object* there = World::Get().FindByPath("Probes/Column")) return *there->Get<Rectangle>();
    Rectangle& canvas = PanelCanvas::Create("Probes", Look::ScreenOrder::Message + 1);
    LineLayout& column = Look::AddColumn("Column", canvas, 8);
    auto& fit = column.GetObject().Add<FitContent>();
    fit.width = fit.height = true;
    return column.Get<Rectangle>()->Pin({0, 1}, corner, {0, 0});
}

ProbeText::ProbeText(Object& probe) : label(probe.Get<Label>()) {
    if (label) return;
    constexpr float inset = 8;
    LineLayout& row = Look::AddRow(probe.Name(), ProbeColumn());
    row.padding = glm::vec4(inset);
    Look::AddSmallPlate(*row.Get<Rectangle>()).pointerTarget = false;
    plate = row.GetObject();
    label = Look::AddText("Text", *row.Get<Rectangle>(), " ", Look::small);
    label->pointerTarget = false;
}

ProbeText::~ProbeText() {
    // Unset when the object's own label is used, which therefore stays.
    if (plate) plate->Destroy();
}

void ProbeText::Show(const std::string& text, const Colour& colour) {
    if (!label) return;
    if (label->Text() != text) label->SetText(text);
    label->SetTint(colour);
}

const char* YesOrNo(bool value) { return value ? "True" : "False"; }

std::string VectorText(const glm::vec3& vector, int digits, std::string_view between) {
    return fmt::format("({:.{}f}{}{:.{}f}{}{:.{}f})", vector.x, digits, between, vector.y, digits, between, vector.z,
                       digits);
}

} // namespace lumora
