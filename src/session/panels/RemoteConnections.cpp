/*
 * Keeps a static table of headsets by address and stores it as JSON text in the key-value store.
 * Requests that network discovery hears go through AddRemoteConnection, which refreshes the entry,
 * saves it when needed, adds a row if the list is shown, and may start a connection. Rows hold
 * only their address and look up the rest in the table. BuildList has to run before FillList and
 * the sorting methods, which use its column without a check.
 */
#include "session/panels/RemoteConnections.h"

#include "engine/base/Clock.h"
#include "engine/base/Json.h"
#include "engine/base/KeyValueStore.h"
#include "engine/base/Log.h"
#include "engine/peers/NetworkManager.h"
#include "session/RemoteControl.h"
#include "session/joining/CustomNetworkDiscovery.h"
#include "session/panels/RemoteElement.h"
#include "session/panels/WindowsRemoteSettings.h"
#include "ui/widgets/ScrollingColumn.h"

#include <nlohmann/json.hpp>

#include <algorithm>
#include <ranges>

namespace lumora {

static constexpr const char* storedUnder = "RemoteConnections";

/// Values that were received from a headset are not valid in the next run.
static RemoteConnections::RemoteConnection ReadConnection(const Json& item) {
    RemoteConnections::RemoteConnection connection;
    // `lastBroadcast` is not read and keeps `never`, so a loaded headset counts as off until it is
    // heard: with the clock at 50, its silence is 100050 seconds.
    Fill(item, "isOnline", connection.isOnline);
    Fill(item, "deviceIp", connection.deviceIp);
    Fill(item, "devicePort", connection.devicePort);
    Fill(item, "deviceId", connection.deviceId);
    return connection;
}

void RemoteConnections::LoadRemoteConnections() {
    std::string text = KeyValueStore::Get().GetText(storedUnder).value_or("");
    if (text.empty()) return;
    remoteConnections.Clear();
    std::string error;
    auto stored = ParseJson(text, &error);
    const Json* items = stored ? FindMember(*stored, "Items") : nullptr;
    if (!items || !items->is_array())
        return Log::Error("[RemoteConnections] The stored list can't be read, and is left out: {}", error);
    for (const Json& item : *items)
        if (auto connection = ReadConnection(item); !connection.deviceIp.empty())
            remoteConnections[connection.deviceIp] = connection;
}

void RemoteConnections::SaveRemoteConnections() {
    Json items = Json::array();
    for (auto& [ip, known] : remoteConnections)
        items.push_back(Json{{"isOnline", known.isOnline},
                             {"deviceIp", known.deviceIp},
                             {"devicePort", known.devicePort},
                             {"deviceId", known.deviceId},
                             {"lastBroadcast", known.lastBroadcast},
                             {"tourFile", known.tourFile},
                             {"tourNode", known.tourNode},
                             {"previewUrl", known.previewUrl}});
    KeyValueStore::Get().SetText(storedUnder, WriteJson(Json{{"Items", std::move(items)}}, true));
}

// Runs before an insertion: at 200 entries one goes, and the new one brings the table back to 200.
// Entries not heard in this run have `never`, the smallest time, and go first.
static void MakeRoom() {
    auto& known = RemoteConnections::remoteConnections;
    if (known.Size() < RemoteConnections::mostConnections) return;
    auto silent = std::ranges::min_element(known, {}, [](auto& entry) { return entry.second.lastBroadcast; });
    known.Remove(std::string(silent->first));
}

void RemoteConnections::AddRemoteConnection(RemoteConnection heard, bool seenNow) {
    RemoteConnection* known = remoteConnections.Find(heard.deviceIp);
    bool isNew = !known;
    if (isNew) {
        // Room is made before `known` is set, so the removal can't touch the entry that it points
        // to.
        MakeRoom();
        known = &remoteConnections[heard.deviceIp];
        *known = {.deviceIp = heard.deviceIp};
    }
    // Compared before the entry is overwritten below. A new tour or preview is no reason to save,
    // as ReadConnection doesn't read them back.
    bool changed = isNew || known->devicePort != heard.devicePort || known->deviceId != heard.deviceId;
    heard.lastBroadcast = seenNow ? Time::Real() : known->lastBroadcast;
    *known = std::move(heard);
    // Carries a change over calls that come too early to save. If a save happens at 10 seconds and
    // another headset is new at 11, that one is saved with the first request after 12, whichever
    // headset sends it.
    static bool unsaved = false;
    unsaved |= changed;
    // A pretended headset must not keep the disk busy. A real one sends its data again soon.
    constexpr double betweenSaves = 2;
    static double lastSave = never;
    if (unsaved && (!seenNow || Time::Real() - lastSave > betweenSaves)) {
        Log::Info("X [RemoteConnections AddRemoteConnection] Received UDP data for: {}", known->deviceIp);
        SaveRemoteConnections();
        unsaved = false;
        lastSave = Time::Real();
    }
    RemoteConnections* list = Instance();
    if (!list) return;
    if (isNew && list->IsShown()) list->CreateElement(known->deviceIp);

    constexpr double between = 3;
    auto* session = RemoteControl::Instance();
    bool connected = session && session->Manager() && session->Manager()->Connections().size() > 1;
    if (!seenNow || connected || !KeyValueStore::Get().GetInteger("AutoConnect").value_or(0)) return;
    // All headsets share this pause: after an attempt at 20 seconds, the next one can only come
    // after 23.
    if (Time::Real() - list->lastAutoConnect <= between) return;
    list->lastAutoConnect = Time::Real();
    WindowsRemoteSettings::The().ConnectTo(known->deviceIp, true);
}

// Leaves the row alone: RemoteElement::Update finds the entry gone and destroys its row.
void RemoteConnections::RemoveRemoteConnection(const std::string& ip) {
    if (remoteConnections.Remove(ip)) SaveRemoteConnections();
}

// List of headsets.

void RemoteConnections::Awake() {
    if (!Claim(*this)) return;
    LoadRemoteConnections();
    CustomNetworkDiscovery::OnHeadsetFound.Add(
        *this, [](const DiscoveryRequest& headset, const DiscoveryResponse&, const EndPoint& from) {
            AddRemoteConnection({.isOnline = true,
                                 .deviceIp = from.address,
                                 .devicePort = from.port,
                                 .deviceId = headset.id,
                                 .tourFile = headset.file,
                                 .tourNode = headset.node,
                                 .previewUrl = headset.preview},
                                true);
        });
}

void RemoteConnections::Update() {
    constexpr float mostRows = 3.5f;
    if (IsShown()) FitScrollingColumn(*remoteList, mostRows * RemoteElement::height);
}

// False until BuildList has made the column, so Update and AddRemoteConnection may run before
// that.
bool RemoteConnections::IsShown() const { return remoteList && remoteList->GetObject().ActiveInScene(); }

void RemoteConnections::BuildList(Rectangle& panel) { remoteList = AddScrollingColumn("Headsets", panel); }

void RemoteConnections::FillList() {
    remoteList->GetObject().DestroyChildren();
    for (auto& [ip, known] : remoteConnections) CreateElement(ip);
    // Makes the sort below count as a first call. After an earlier sort by status, SortByOnline
    // would otherwise reverse the order and could put silent headsets first.
    sortedBy = Order::None;
    SortByOnline();
}

void RemoteConnections::CreateElement(const std::string& ip) { RemoteElement::Create(*remoteList, ip); }

std::vector<RemoteElement*> RemoteConnections::Rows() const {
    return remoteList->GetObject().GetAllBelow<RemoteElement>(true);
}

template <class Key> void RemoteConnections::Sort(Order by, bool ascendingFirst, Key key) {
    ascending = std::exchange(sortedBy, by) == by ? !ascending : ascendingFirst;
    auto rows = Rows();
    // Sorting by address first settles ties: the second sort is stable, so rows with equal keys
    // stay in address order. For a descending order `before` swaps its operands; reversing the
    // sorted rows instead would turn the ties round too.
    std::ranges::stable_sort(rows, {}, [](RemoteElement* row) { return row->DeviceIp(); });
    auto before = [&](RemoteElement* a, RemoteElement* b) { return ascending ? key(*a) < key(*b) : key(*b) < key(*a); };
    std::ranges::stable_sort(rows, before);
    for (RemoteElement* row : rows) row->GetObject().MoveToLastSibling();
}

void RemoteConnections::SortByIp() {
    Sort(Order::Ip, true, [](const RemoteElement& row) { return row.DeviceIp(); });
}

void RemoteConnections::SortBySerial() {
    Sort(Order::Serial, true, [](const RemoteElement& row) { return row.DeviceId(); });
}

void RemoteConnections::SortByOnline() {
    Sort(Order::Online, false, [](const RemoteElement& row) { return row.GetStatus(); });
}

} // namespace lumora
