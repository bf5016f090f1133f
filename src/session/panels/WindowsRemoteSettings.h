#pragma once

#include "session/panels/RemoteConnections.h"
#include "ui/dialogs/DialogPanel.h"

namespace lumora {

/// The panel for the guide's station: the known headsets, an address to type, the folder of the tours, and the
/// station's own address. Editions can place it; DialogManager knows it as "RemoteSettings".
class WindowsRemoteSettings : public Component, public Singleton<WindowsRemoteSettings> {
public:
    void Awake() override;
    void Update() override;

    void ToggleDialog();
    /// Adds the typed address to the list, and stores it.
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
