#pragma once

#include "streaming/station/VelaHeadsetDiscovery.h"
#include "ui/dialogs/DialogPanel.h"

#include <array>

namespace lumora {

/// Lets the guide enter a headset that is not found in the network, change or remove such an entry, and name any other
/// headset.
class ManualHeadsetDialog : public Component {
public:
    enum class DialogMode { Add, Edit, View };
    static ManualHeadsetDialog& Build(VelaHeadsetDiscovery& discovery);

    /// Opens the dialog for a new headset.
    void Show();
    void ShowForHeadset(const VelaCustomHeadsetInfo& headset);
    void Hide() { panel->Close(); }

    Event<> onChanged;

private:
    void BuildContent();
    void Open(DialogMode newMode, std::string_view name, std::string_view ip, int port);
    void Accept();
    /// The number of the first wrong field, and what is wrong there; empty when all is well.
    std::pair<size_t, const char*> Mistake() const;
    void Remove();

    VelaHeadsetDiscovery* discovery = nullptr;
    DialogPanel* panel = nullptr;
    DialogMode mode = DialogMode::Add;
    VelaCustomHeadsetInfo currentHeadset;
    /// Name, address and port.
    std::array<Ref<VRInputField>, 3> inputs;
    Ref<Label> errorText;
    Look::ButtonParts okButton, removeButton;
};

} // namespace lumora
