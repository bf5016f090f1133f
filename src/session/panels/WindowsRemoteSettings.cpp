#include "session/panels/WindowsRemoteSettings.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/peers/NetworkManager.h"
#include "engine/pointers/Pointers.h"
#include "engine/scene/MethodTable.h"
#include "foundation/edition/LumoraConfig.h"
#include "foundation/language/LanguageTools.h"
#include "foundation/storage/StorageManager.h"
#include "session/RemoteControl.h"
#include "state/tour/Navigator.h"
#include "ui/dialogs/DialogManager.h"

namespace lumora {

[[maybe_unused]] static const bool remoteSettingsOpen = MethodTable::Add<WindowsRemoteSettings>(
    "ToggleDialog", [](WindowsRemoteSettings& settings, auto) { settings.ToggleDialog(); });

void WindowsRemoteSettings::Awake() {
    if (!Claim(*this)) return;
    DialogManager& dialogs = DialogManager::The();
    panel = DialogPanel::Create("RemoteSettings", dialogs.CanvasPlace(), "Session/Headsets", {});
    BuildContent();
    dialogs.Register(*panel);
}

void WindowsRemoteSettings::BuildContent() {
    constexpr float width = 720, fieldWidth = 320;
    Rectangle& place = panel->Get<Rectangle>()->SetSizeOffset({width, 0});
    panel->message->GetObject().SetActive(false);
    Rectangle& top = *panel->title->Place().GetObject().Parent()->Get<Rectangle>();
    auto addOrder = [&](const char* name, const char* words, void (RemoteConnections::*sort)()) {
        Look::AddButton(name, top, words, nullptr, Look::ButtonKind::Quiet).button->onClick.Add(*this, [sort] {
            (RemoteConnections::The().*sort)();
        });
    };
    addOrder("ByAddress", "Session/Address", &RemoteConnections::SortByIp);
    addOrder("ByDevice", "Session/Device", &RemoteConnections::SortBySerial);
    addOrder("ByOnline", "Session/LastHeard", &RemoteConnections::SortByOnline);
    statusText = Look::AddText("Status", place, {}, Look::text);
    GetObject().Add<RemoteConnections>().BuildList(place);

    Rectangle& typed = *Look::AddRow("Typed", place).Get<Rectangle>();
    ipInput = Look::AddField("Address", typed, fieldWidth, "192.168.1.20");
    ipInput->shared = false;
    connectButton = Look::AddButton("Connect", typed, "Session/Connect").button;
    connectButton->onClick.Add(*this, [this] { Connect(); });
    ipInput->onSubmit.Add(*this, [this](auto&) {
        // With nothing selected, the same Enter would close the panel.
        Pointers::Get().Select(&connectButton->GetObject());
        Connect();
    });
    VRToggle& automatic = Look::AddSwitch("AutoConnect", typed);
    automatic.sendToRemote = false;
    autoConnectToggle = automatic;
    Look::AddText("AutoConnectText", typed, "Session/AutoConnect", Look::OneLine(Look::text));
    automatic.onChanged.Add(*this, [this](bool) { AutoConnectChanged(); });

    localIPText = Look::AddText("OwnAddress", place, {}, Look::OneLine(Look::small), Look::mist);
    folderText = Look::AddText("Folder", place, {}, Look::OneLine(Look::small), Look::mist);
    panel->AddButton("Quit", "Quit/Leave");
    panel->backButton = panel->AddButton("Close", "Dialog/Close", true).button;
    panel->onButton.Add(*this, [this](const std::string& name) {
        if (name == "Quit") SettingsQuit();
    });
    panel->onOpened.Add(*this, [this] { ShowStored(); });
}

void WindowsRemoteSettings::ToggleDialog() { panel->IsOpen() ? panel->Close() : panel->Open(); }

void WindowsRemoteSettings::ShowStored() {
    auto& store = KeyValueStore::Get();
    if (!store.GetInteger("AutoConnect")) store.SetInteger("AutoConnect", 1);
    autoConnectToggle->SetOn(store.GetInteger("AutoConnect") != 0, false);
    ipInput->SetText(store.GetText("HostIP").value_or(""), false);
    AutoConnectChanged();
    RemoteConnections::The().FillList();
}

void WindowsRemoteSettings::Update() {
    if (!panel->IsOpen()) return;
    auto* session = RemoteControl::Instance();
    size_t clients = session && session->Manager() ? session->Manager()->Connections().size() : 0;
    clients -= clients > 0; // the station's own user
    statusText->SetText(LanguageTools::GetTranslation("Session/Connected", {}, {std::to_string(clients)}));
    localIPText->SetText(LanguageTools::GetTranslation("Session/OwnAddress", {}, {LumoraConfig::localIP}));
    folderText->SetText(LanguageTools::GetTranslation("Session/Folder", {}, {StorageManager::internalStoragePath}));
}

void WindowsRemoteSettings::AutoConnectChanged() {
    bool on = autoConnectToggle->IsOn();
    KeyValueStore::Get().SetInteger("AutoConnect", on);
    ipInput->SetInteractable(!on);
    connectButton->SetInteractable(!on);
}

void WindowsRemoteSettings::ConnectTo(std::string_view address, bool automatic) {
    std::string ip(Trim(address));
    if (ip.empty()) return;
    ipInput->SetText(ip, false);
    onConnect(ip, automatic);
    if (!RemoteConnections::remoteConnections.Has(ip)) RemoteConnections::AddRemoteConnection({.deviceIp = ip});
    auto& store = KeyValueStore::Get();
    if (store.GetText("HostIP") == ip) return Log::Info("[WindowRemoteSettings] Unchanged, IP: {}", ip);
    Log::Info("[WindowRemoteSettings] Changed IP: {}", ip);
    store.SetText("HostIP", ip);
}

void WindowsRemoteSettings::SettingsQuit() {
    Log::Info("[WindowsRemoteSettings] Quit");
    Navigator::Get().QuitApp("Shutting down, please wait...", 1);
}

} // namespace lumora
