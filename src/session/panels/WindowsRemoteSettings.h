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
    /// Connects this station with the headset at the typed address, which is listed and stored.
    void Connect() { ConnectTo(ipInput->Text()); }
    /// `automatic`: the user has not asked for this headset, but for any.
    void ConnectTo(std::string_view address, bool automatic = false);
    /// Gets the headset's address. The live view listens.
    static inline Event<const std::string&, bool /*automatic*/> onConnect;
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
