#include "editions/workshop/probes/ProbeMenu.h"

#include "editions/workshop/DeveloperCommands.h"

namespace lumora {

void ProbeMenu::Start() {
    panel = BenchPanel::Create("ProbeMenu", BenchPanel::Corner::Right);
    panel->SetWords("Probes", Look::Icon::command);
    panel->onOpened.Add(*this, [this] {
        panel->rows->GetObject().DestroyChildren();
        for (Object* probe : GetObject().Children()) AddProbe(*probe);
    });
}

void ProbeMenu::AddProbe(Object& probe) {
    constexpr float between = 8;
    LineLayout& row = Look::AddRow(probe.Name(), *panel->rows);
    row.alignment.y = 0.5f;
    row.padding = {0, between, 0, between};
    Look::TakeRest(Look::AddText("Name", *row.Get<Rectangle>(), probe.Name(), Look::OneLine(Look::name)).Place());
    VRToggle& isOn = Look::AddSwitch("IsOn", *row.Get<Rectangle>());
    isOn.SetOn(probe.Active(), false);
    isOn.onChanged.Add(*this, [probe = Ref(probe)](bool on) {
        if (probe) probe->SetActive(on);
    });
    int number = 0;
    for (auto* component : probe.GetAllBelow<DeveloperCommands>(true))
        for (auto& command : component->Commands())
            Look::AddButton(fmt::format("{} {}", probe.Name(), ++number), *panel->rows, command.label, nullptr,
                            Look::ButtonKind::Quiet)
                .button->onClick.Add(*this, [this, &isOn, probe = Ref(probe), run = command.run] {
                    if (!probe) return;
                    isOn.SetOn(true);
                    panel->Open(false);
                    run();
                });
}

} // namespace lumora
