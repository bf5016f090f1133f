#include "scripts/EditionEvent.h"

#include "engine/base/Texts.h"
#include "engine/scene/MethodTable.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/Dialogs.h"
#include "scripts/VRScript.h"
#include "state/skin/SkinVariables.h"
#include "ui/switches/SceneSwitches.h"
#include "xr/devices/ControllerButtons.h"
#include "xr/devices/XRManager.h"

namespace lumora {

void EditionEvent::Awake() {
    AppController& app = Customization::Get().appController;
    auto listen = [this](auto& event) { event.Add(*this, [this](auto...) { Act(); }); };
    switch (on) {
    case Name::onClick: return;
    case Name::OnHeadsetWorn: return listen(app.OnHeadsetWorn);
    case Name::OnHeadsetRemoved: return listen(app.OnHeadsetRemoved);
    case Name::AddPrimaryButtonEvents: return listen(app.AddPrimaryButtonEvents);
    case Name::AddSecondaryButtonEvents: return listen(app.AddSecondaryButtonEvents);
    case Name::AddMenuButtonEvents: return listen(app.AddMenuButtonEvents);
    case Name::AddEmptyClickEvents: return listen(app.AddEmptyClickEvents);
    case Name::AddEscapeClickEvents: return listen(app.AddEscapeClickEvents);
    case Name::AddExitCommandEvents: return listen(app.AddExitCommandEvents);
    case Name::buttonEventA: return listen(app.buttonEventA);
    case Name::buttonEventB: return listen(app.buttonEventB);
    case Name::buttonEventX: return listen(app.buttonEventX);
    case Name::buttonEventY: return listen(app.buttonEventY);
    case Name::enterXREvent: return listen(XRManager::The().enterXREvent);
    case Name::exitXREvent: return listen(XRManager::The().exitXREvent);
    case Name::onDoubleClick: return listen(ControllerButtons::onDoubleClick);
    case Name::onTripleClick: return listen(ControllerButtons::onTripleClick);
    case Name::onMessage:
        return app.onMessage.Add(*this, [this](const std::string& words) {
            if (message.empty() || Trim(words) == message) Act();
        });
    }
}

void EditionEvent::Start() {
    if (on == Name::onClick) ListenToClicks(*this, [this] { Act(); });
}

void EditionEvent::Act() {
    for (auto& object : show)
        if (object) object->SetActive(true);
    for (auto& object : hide)
        if (object) object->SetActive(false);
    for (auto& object : toggle)
        if (object) object->SetActive(!object->Active());
    if (target) MethodTable::Call(*target, component, method, parameter);
    if (!dialog.empty()) Dialogs::Get().ShowDialog(dialog, {}, {});
    if (toggleSkinToolbar) SkinVariables::SetVariableValue("vis_toolbar", VariableOperation::Not, {});
    if (!script.empty()) VRScript::ExecuteCommands(nullptr, script, 0, "edition");
}

} // namespace lumora
