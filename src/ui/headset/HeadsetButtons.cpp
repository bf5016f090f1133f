#include "ui/headset/HeadsetButtons.h"

#include "foundation/language/LanguageTools.h"
#include "foundation/ports/Dialogs.h"
#include "ui/look/ButtonTip.h"
#include "xr/devices/XRManager.h"
#include "xr/pointing/ControllerHandler.h"

namespace lumora {

static void Relabel(const Look::ButtonParts& parts, const char* words, const char* icon) {
    parts.place->Get<ButtonTip>()->SetWords(words);
    parts.icon->SetText(icon);
}

void HeadsetButtons::Build(Rectangle& row) {
    controllers = Look::AddIconButton("HideControllers", row, "Headset/HideControllers", Look::Icon::controllers);
    controllers.button->onToggle.Add(*this, ControllerHandler::ToggleController);
    view = Look::AddIconButton("Headset", row, "Headset/Enter", Look::Icon::watched);
    view.button->onToggle.Add(*this, [this] { StartRoutine(ToggleView()); });
    for (auto* parts : {&controllers, &view}) parts->place->GetObject().SetActive(false);
}

void HeadsetButtons::Update() {
    view.place->GetObject().SetActive(XRManager::CanToggleVR());
    controllers.place->GetObject().SetActive(ControllerHandler::Modality() == InputModality::Controllers);
    if (std::exchange(inHeadset, XRManager::vrActive) != XRManager::vrActive)
        inHeadset ? Relabel(view, "Headset/Leave", Look::Icon::screen)
                  : Relabel(view, "Headset/Enter", Look::Icon::watched);
    if (std::exchange(controllersHidden, ControllerHandler::controllerHide) != ControllerHandler::controllerHide)
        controllersHidden ? Relabel(controllers, "Headset/ShowControllers", Look::Icon::hidden)
                          : Relabel(controllers, "Headset/HideControllers", Look::Icon::controllers);
}

Routine HeadsetButtons::ToggleView() {
    XRManager& manager = XRManager::The();
    if (manager.InitInProgress()) co_return;
    bool enters = !XRManager::vrActive;
    manager.ToggleVR();
    co_await Until([&manager] { return !manager.InitInProgress(); });
    if (enters && !XRManager::vrActive)
        Dialogs::Get().ShowError(LanguageTools::GetTranslation("Headset/NotFound"),
                                 LanguageTools::GetTranslation("Headset/NotFoundTitle"));
}

} // namespace lumora
