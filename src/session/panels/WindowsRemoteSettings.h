#pragma once

#include "session/panels/RemoteConnections.h"
#include "ui/dialogs/DialogPanel.h"

namespace lumora {

/// The guide's station and the headsets that it knows: their list, an address to type, where the tours lie, and the
/// station's own address. For editions to place; DialogManager knows the panel as "RemoteSettings".
class WindowsRemoteSettings : public Component, public Singleton<WindowsRemoteSettings> {
public:
    void Awake() override;
    void Update() override;

    void ToggleDialog();
    /// Takes the typed address into the list, and remembers it.
    void Connect();
    void Connect(const std::string& ip);
    void AutoConnectChanged();

private:
    void BuildContent();
    void SettingsQuit();
    void ShowStored();

    Ref<DialogPanel> panel;
    Ref<VRInputField> ipInput;
    Ref<VRButton> connectButton;
    Ref<Label> statusText, localIPText, folderText;
    Ref<Toggle> autoConnectToggle;
};

} // namespace lumora
