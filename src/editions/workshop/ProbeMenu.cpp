/*
 * Shows a list of the objects directly below this one, with a switch for each and a button for
 * each of their commands. Start builds the button and an empty, hidden panel. Toggle then makes
 * the rows anew from the present children, so the list is as old as the last press.
 */
#include "editions/workshop/ProbeMenu.h"

#include "editions/workshop/DeveloperCommands.h"
#include "ui/canvases/PanelCanvas.h"
#include "ui/widgets/ScrollingColumn.h"

namespace lumora {

void ProbeMenu::Start() {
    static constexpr float highest = 456; // the last row is cut: there is more
    constexpr float width = 720, margin = 24, aboveButton = 88;
    Rectangle& canvas = PanelCanvas::Create("ProbeMenu", Look::ScreenOrder::Menu + 2);
    auto button = Look::AddButton("Open", canvas, "Probes", Look::Icon::command);
    button.place->Pin({1, 0}, {-margin, margin}, button.place->Size());
    button.button->onClick.Add(*this, [this] { Toggle(); });

    Rectangle& column = Look::AddPanelColumn("Panel", canvas, width).Pin({1, 0}, {-margin, aboveButton}, {width, 0});
    rows = AddScrollingColumn("View", column);
    Look::AddPlate(*rows->GetObject().Parent()->Get<Rectangle>(), 0, Look::none); // met by the wheel and by fingers
    // The view grows with its rows up to the limit: 200 stays 200, 900 becomes 456.
    rows->onResized.Add(*this, [this] {
        rows->GetObject().Parent()->Get<LayoutElement>()->preferred.y = std::min(rows->Size().y, highest);
        rows->MarkDirty();
    });
    panel = column.GetObject();
    panel->SetActive(false);
}

void ProbeMenu::Toggle() {
    // The old rows must go first, or each press would add every probe again.
    rows->GetObject().DestroyChildren();
    for (Object* probe : GetObject().Children()) AddProbe(*probe);
    panel->SetActive(!panel->Active());
}

void ProbeMenu::AddProbe(Object& probe) {
    constexpr float between = 8;
    LineLayout& row = Look::AddRow(probe.Name(), *rows);
    row.alignment.y = 0.5f;
    row.padding = {0, between, 0, between};
    Look::TakeRest(Look::AddText("Name", *row.Get<Rectangle>(), probe.Name(), Look::OneLine(Look::name)).Place());
    VRToggle& isOn = Look::AddSwitch("IsOn", *row.Get<Rectangle>());
    // Set before the handler below is added, so that filling the list switches no probe.
    isOn.SetOn(probe.Active(), false);
    // Holds a Ref because the probe may be destroyed while its row is still shown.
    isOn.onChanged.Add(*this, [probe = Ref(probe)](bool on) {
        if (probe) probe->SetActive(on);
    });
    int number = 0;
    for (auto* component : probe.GetAllBelow<DeveloperCommands>(true))
        for (auto& command : component->Commands())
            Look::AddButton(fmt::format("{} {}", probe.Name(), ++number), *rows, command.label, nullptr,
                            Look::ButtonKind::Quiet)
                .button->onClick.Add(*this, [&isOn, probe = Ref(probe), run = command.run] {
                    if (!probe) return;
                    // Turned on before the command runs, so that the command does not start on a
                    // probe that is switched off.
                    isOn.SetOn(true);
                    run();
                });
}

} // namespace lumora
