/*
 * Runs one dialog in three modes: adding a headset by hand, changing such an entry, and naming a
 * headset that was found. Show and ShowForHeadset choose the mode and hand the first texts to
 * Open, which resets the fields and buttons. Accept either gives a name only, or checks the
 * fields, stores the entry, registers it with the discovery and then reports the change. An entry
 * is known by its address and port, so changing either of them replaces it.
 */
#include "streaming/station/ManualHeadsetDialog.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Texts.h"
#include "foundation/preferences/Preferences.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {

static constexpr const char* lastPortKey = "iLastManualHeadsetPort";

ManualHeadsetDialog& ManualHeadsetDialog::Build(VelaHeadsetDiscovery& discovery) {
    DialogManager& dialogs = DialogManager::The();
    DialogPanel& panel = DialogPanel::Create("ManualHeadset", dialogs.CanvasPlace(), "LiveView/Headset", {});
    auto& dialog = dialogs.GetObject().Add<ManualHeadsetDialog>();
    dialog.discovery = &discovery;
    dialog.panel = &panel;
    // The content is built into the panel, so the panel must be set before. Registering follows
    // when the panel has its back and main buttons.
    dialog.BuildContent();
    dialogs.Register(panel);
    return dialog;
}

void ManualHeadsetDialog::BuildContent() {
    constexpr float fieldWidth = 300;
    Rectangle& place = *panel->Get<Rectangle>();
    panel->message->GetObject().SetActive(false);
    const char* names[] = {"Name", "Address", "Port"};
    const char* words[] = {"LiveView/Name", "LiveView/Address", "LiveView/Port"};
    for (size_t i = 0; i < inputs.size(); i++) {
        Rectangle& row = *Look::AddRow(names[i], place).Get<Rectangle>();
        Look::TakeRest(Look::AddText("Words", row, words[i], Look::OneLine(Look::text)).Place());
        inputs[i] = Look::AddField("Field", row, fieldWidth);
        inputs[i]->shared = false;
        inputs[i]->onSubmit.Add(*this, [this](auto&) { Accept(); });
    }
    inputs[2]->SetContent(InputField::Content::Integer);
    errorText = Look::AddText("Error", place, {}, Look::text, Look::clay);

    LineLayout& row = Look::AddRow("Buttons", place);
    row.alignment.x = 1;
    Rectangle& buttons = *row.Get<Rectangle>();
    auto add = [&](const char* name, const char* text, Look::ButtonKind kind, void (ManualHeadsetDialog::*action)()) {
        auto parts = Look::AddButton(name, buttons, text, nullptr, kind);
        parts.button->onClick.Add(*this, [this, action] { (this->*action)(); });
        return parts;
    };
    removeButton = add("Remove", "LiveView/Remove", Look::ButtonKind::Usual, &ManualHeadsetDialog::Remove);
    panel->backButton = add("Cancel", "LiveView/Cancel", Look::ButtonKind::Usual, &ManualHeadsetDialog::Hide).button;
    okButton = add("OK", "LiveView/Ok", Look::ButtonKind::Main, &ManualHeadsetDialog::Accept);
    panel->mainButton = okButton.button;
}

void ManualHeadsetDialog::Show() {
    currentHeadset = {};
    // The port that was last accepted is offered again; before there is one, the standard port of
    // the preferences.
    int port = KeyValueStore::Get().GetInteger(lastPortKey).value_or(preferences.velaServerPort.Standard());
    Open(DialogMode::Add, {}, {}, port);
}

void ManualHeadsetDialog::ShowForHeadset(const VelaCustomHeadsetInfo& headset) {
    currentHeadset = headset;
    // An entry made by hand keeps its name as the user name itself. For a found headset the given
    // name goes first, and the user name stands in when none was given.
    std::string name = headset.isManual ? headset.userName : headset.GivenName();
    Open(headset.isManual ? DialogMode::Edit : DialogMode::View, name.empty() ? headset.userName : name,
         headset.serverIP, headset.velaServerPort);
}

void ManualHeadsetDialog::Open(DialogMode newMode, std::string_view name, std::string_view ip, int port) {
    mode = newMode;
    inputs[0]->SetText(name, false);
    inputs[1]->SetText(ip, false);
    inputs[2]->SetText(std::to_string(port), false);
    inputs[1]->SetInteractable(mode != DialogMode::View);
    inputs[2]->SetInteractable(mode != DialogMode::View);
    removeButton.place->GetObject().SetActive(mode == DialogMode::Edit);
    okButton.button->SetButtonText(mode == DialogMode::Add ? "LiveView/AddIt" : "LiveView/Ok");
    errorText->GetObject().SetActive(false);
    panel->Open();
    // The keyboard needs the panel's final place.
    constexpr double untilItStands = 0.1;
    if (mode == DialogMode::View) return;
    After(untilItStands, [this] {
        // The dialog may have been closed within this short time, and then the field must not take
        // the keyboard.
        if (panel->IsShown()) inputs[0]->Activate();
    });
}

// The fields are checked from top to bottom, and the first mistake wins. Without one the number is
// still 2, so callers must judge by the text and not by the number.
std::pair<size_t, const char*> ManualHeadsetDialog::Mistake() const {
    std::string name(Trim(inputs[0]->Text())), ip(Trim(inputs[1]->Text())), port(Trim(inputs[2]->Text()));
    if (name.empty()) return {0, "LiveView/NoName"};
    if (ip.empty()) return {1, "LiveView/NoAddress"};
    if (!ManualHeadsetStorage::ValidAddress(ip)) return {1, "LiveView/WrongAddress"};
    if (port.empty()) return {2, "LiveView/NoPort"};
    auto number = ReadInteger(port);
    if (!number) return {2, "LiveView/WrongPort"};
    // Ports 1 and 65535 are accepted, 0 and 65536 are not.
    return {2, *number < 1 || *number > 65535 ? "LiveView/PortOutside" : ""};
}

void ManualHeadsetDialog::Accept() {
    std::string name(Trim(inputs[0]->Text()));
    if (mode == DialogMode::View) {
        // Typing the user's own name, or nothing, clears the given name instead of storing a copy.
        currentHeadset.GiveName(name == currentHeadset.userName ? "" : name);
        onChanged();
        return Hide();
    }
    auto [wrong, mistake] = Mistake();
    // The first letter of the text is tested: it is zero, and so false, when there is no mistake.
    errorText->GetObject().SetActive(*mistake);
    if (*mistake) {
        Look::SetWords(*errorText, mistake);
        // Typing has ended with this call, and goes on where it is needed.
        return void(After(0, [&field = *inputs[wrong]] { field.Activate(); }));
    }
    // Both values can be read without a test, because Mistake has just checked the same trimmed
    // texts. The address is kept in its usual writing, not as typed.
    ManualHeadsetStorage::ManualHeadsetEntry entry{name, *ManualHeadsetStorage::ValidAddress(Trim(inputs[1]->Text())),
                                                   *ReadInteger(Trim(inputs[2]->Text()))};
    // A new name leaves the id as it is, but going from port 7000 to 7001 makes another id, and
    // the old entry would stay beside the new one. Remove also closes the dialog; the steps below
    // still run.
    if (mode == DialogMode::Edit && entry.GetUniqueId() != currentHeadset.uniqueId) Remove();
    ManualHeadsetStorage::Add(entry);
    KeyValueStore::Get().SetInteger(lastPortKey, entry.port);
    VelaCustomHeadsetInfo headset = VelaCustomHeadsetInfo::CreateManual(entry);
    // A headset that is being watched keeps its connection under the new name.
    if (VelaCustomHeadsetInfo* known = discovery->GetHeadset(headset.uniqueId)) {
        // The copy brings along the known state, such as isViewed. Only the name comes from the
        // dialog.
        headset = *known;
        headset.userName = name;
    }
    discovery->RegisterManualHeadset(headset);
    onChanged();
    Hide();
}

void ManualHeadsetDialog::Remove() {
    // Taken from the storage so that it is not loaded again, and from the discovery so that it is
    // gone now.
    ManualHeadsetStorage::Remove(currentHeadset.uniqueId);
    discovery->RemoveHeadset(currentHeadset.uniqueId);
    Hide();
}

} // namespace lumora
