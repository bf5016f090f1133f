/*
 * Keeps a table of the headsets that a station knows, and works out their names and whether they
 * are still there. Announcements create and refresh entries, and the time since the last one
 * decides whether a headset counts as reachable and whether it is listed. A name from the guide is
 * stored by serial number, so that it survives a change of address, unless devices with the same
 * number speak at the same time. Changes are reported through events, which run inside the methods
 * that make them.
 */
#include "streaming/station/VelaHeadsetDiscovery.h"

#include "engine/base/Clock.h"
#include "engine/base/Texts.h"
#include "foundation/storage/VelaLogging.h"
#include "session/RemoteControl.h"
#include "streaming/station/CustomHeadsetNameStorage.h"

#include <algorithm>

namespace lumora {

/// A limit, since any device in the network can pretend to be a headset.
static constexpr size_t mostHeadsets = 200;

// The same device at a new address gets a new key, and so an entry of its own.
static std::string KeyOf(const std::string& serial, const std::string& address) { return serial + "_" + address; }

static void LogDiscovery(std::string_view message) { VelaLogging::Log(message, "VelaHeadsetDiscovery"); }

// Manual headsets all get the same serial, so only uniqueId tells them apart. Their lastBroadcast
// stays 0, which has no effect because isManual exempts them from the tests for silence.
VelaCustomHeadsetInfo VelaCustomHeadsetInfo::CreateManual(const ManualHeadsetStorage::ManualHeadsetEntry& entry) {
    VelaCustomHeadsetInfo headset;
    headset.uniqueId = entry.GetUniqueId();
    headset.serverIP = entry.ip;
    headset.velaServerPort = entry.port;
    headset.userName = entry.name;
    headset.deviceSerial = "Manual";
    headset.isManual = true;
    return headset;
}

std::string VelaCustomHeadsetInfo::DisplayName() const {
    if (std::string given = GivenName(); !given.empty()) return given;
    if (!nameInSession.empty()) return nameInSession;
    return userName.empty() ? "Unknown" : userName;
}

// The name for this one address goes first. The name for the serial number counts only without a
// twin, since it could otherwise mean either device.
std::string VelaCustomHeadsetInfo::GivenName() const {
    if (isManual) return {};
    std::string own = CustomHeadsetNameStorage::GetName(uniqueId);
    return own.empty() && !HasTwin() ? CustomHeadsetNameStorage::GetName(deviceSerial) : own;
}

void VelaCustomHeadsetInfo::GiveName(std::string_view name) const {
    // Whoever was named beside a twin keeps that name for themselves, also when the twin is away.
    bool shared = HasTwin() || !CustomHeadsetNameStorage::GetName(uniqueId).empty();
    // One of the two places is always cleared, so that an old name cannot show through. With
    // serial S at the addresses A and B, naming the first stores the name under S_A and clears the
    // one under S.
    CustomHeadsetNameStorage::SetName(uniqueId, shared ? name : "");
    CustomHeadsetNameStorage::SetName(deviceSerial, shared ? "" : name);
}

bool VelaCustomHeadsetInfo::HasTwin() const {
    auto* discovery = VelaHeadsetDiscovery::Instance();
    return discovery && std::ranges::any_of(discovery->GetAllHeadsets(), [&](const std::string& id) {
               const VelaCustomHeadsetInfo& other = *discovery->GetHeadset(id);
               // Two devices are twins if their times of speaking overlap. If the other spoke from
               // 0 to 100 and this one from 130 to 200, it is one headset that moved, as 100 <
               // 130. Had the other spoken until 150, they would be twins.
               bool speaksToo = other.lastBroadcast >= speaksSince && lastBroadcast >= other.speaksSince;
               return id != uniqueId && other.deviceSerial == deviceSerial && !other.markedForRemoval && speaksToo;
           });
}

void VelaHeadsetDiscovery::Awake() {
    // A second instance does nothing, so that the events are not handled twice.
    if (!Claim(*this)) return;
    for (auto* event : {&PlayerScript::onUserStarted, &PlayerScript::onStatusChanged})
        event->Add(*this, [this](PlayerScript& visitor) { TakeName(visitor); });
    for (auto& entry : ManualHeadsetStorage::GetAll())
        RegisterManualHeadset(VelaCustomHeadsetInfo::CreateManual(entry));
}

// Matches a visitor to a headset by serial number and address. The host is left out, and the
// update is raised only if the name differs from the one kept so far.
void VelaHeadsetDiscovery::TakeName(const PlayerScript& visitor) {
    const PlayerDetails& details = visitor.playerDetails;
    VelaCustomHeadsetInfo* headset = GetHeadset(KeyOf(details.deviceSerial, details.ip));
    if (!headset || visitor.isHost || std::exchange(headset->nameInSession, visitor.Name()) == visitor.Name()) return;
    onHeadsetUpdated(*headset);
}

void VelaHeadsetDiscovery::OnHeadsetDiscovered(const std::string& address, int velaServerPort,
                                               const std::string& userName, const std::string& deviceSerial) {
    // An announcement with such a port does not refresh a known headset either, which then ages as
    // if it were silent.
    if (velaServerPort < 1 || velaServerPort > 65535)
        return VelaLogging::Warning(fmt::format("Ignoring broadcast from {} ({}) - Vela server not running (port {})",
                                                userName, deviceSerial, velaServerPort),
                                    "VelaHeadsetDiscovery");
    std::string key = KeyOf(deviceSerial, address);
    bool isNew = !discoveredHeadsets.contains(key);
    // Room is made only when a new headset meets a full table: the marks are brought up to date
    // and marked entries dropped. If that frees nothing, the newcomer is ignored, while known
    // headsets are still refreshed.
    if (isNew && discoveredHeadsets.size() >= mostHeadsets) {
        UpdateMarkedForRemovalStatus();
        std::erase_if(discoveredHeadsets, [](auto& known) { return known.second.markedForRemoval; });
        if (discoveredHeadsets.size() >= mostHeadsets) return;
    }
    if (isNew)
        LogDiscovery(
            fmt::format("New headset discovered: {} ({}) at {}:{}", userName, deviceSerial, address, velaServerPort));
    VelaCustomHeadsetInfo& headset = discoveredHeadsets[key];
    headset.uniqueId = key;
    headset.serverIP = address;
    headset.velaServerPort = velaServerPort;
    headset.userName = userName;
    headset.deviceSerial = deviceSerial;
    // Must run before lastBroadcast is renewed, or no silence would be found. With the default
    // timeout, a headset last heard at 100 keeps its speaksSince at 105, but starts anew at 115. A
    // new entry is tested separately, because its lastBroadcast of 0 would look recent while the
    // clock is below 10.
    if (isNew || !IsHeadsetInteractable(key)) headset.speaksSince = Time::Now();
    headset.lastBroadcast = Time::Now();
    headset.markedForRemoval = false;
    // The user may have joined the session before the headset was found; TakeName had no entry to
    // write to then.
    if (auto* session = RemoteControl::Instance(); session && isNew)
        for (PlayerScript* visitor : session->GetPlayers()) TakeName(*visitor);
    onHeadsetUpdated(headset);
}

void VelaHeadsetDiscovery::RegisterManualHeadset(const VelaCustomHeadsetInfo& headset) {
    discoveredHeadsets[headset.uniqueId] = headset;
    onHeadsetUpdated(headset);
}

void VelaHeadsetDiscovery::RemoveHeadset(const std::string& uniqueId) {
    // The id is copied first, since the caller may pass the uniqueId inside the very entry that is
    // erased. Listeners are called after the erasure and no longer find the headset.
    if (std::string id = uniqueId; discoveredHeadsets.erase(id)) {
        onHeadsetRemoved(id);
        LogDiscovery("Removed headset: " + id);
    }
}

VelaCustomHeadsetInfo* VelaHeadsetDiscovery::GetHeadset(const std::string& uniqueId) {
    auto found = discoveredHeadsets.find(uniqueId);
    return found == discoveredHeadsets.end() ? nullptr : &found->second;
}

// If several entries share an address, the one with the lowest key is returned.
VelaCustomHeadsetInfo* VelaHeadsetDiscovery::FindHeadsetByServerIP(const std::string& address) {
    for (auto& [key, headset] : discoveredHeadsets)
        if (headset.serverIP == address) return &headset;
    return nullptr;
}

std::vector<std::string> VelaHeadsetDiscovery::GetAllHeadsets() const {
    std::vector<std::string> ids;
    for (auto& [key, headset] : discoveredHeadsets) ids.push_back(key);
    return ids;
}

std::vector<std::string> VelaHeadsetDiscovery::GetHeadsetsSorted() {
    UpdateMarkedForRemovalStatus();
    std::vector<std::pair<std::string, std::string>> named;
    for (auto& [key, headset] : discoveredHeadsets)
        if (!headset.markedForRemoval) named.emplace_back(SortingKey(headset.DisplayName()), key);
    // Equal names are ordered by their keys, so the list does not jump between calls.
    std::ranges::sort(named);
    std::vector<std::string> ids;
    for (auto& [name, key] : named) ids.push_back(key);
    return ids;
}

bool VelaHeadsetDiscovery::IsHeadsetInteractable(const std::string& uniqueId) const {
    auto found = discoveredHeadsets.find(uniqueId);
    if (found == discoveredHeadsets.end()) return false;
    const VelaCustomHeadsetInfo& headset = found->second;
    // With the default timeouts, a headset silent for 10 to 30 seconds is still listed but does
    // not count as interactable.
    return headset.isManual || headset.isConnected || Time::Now() - headset.lastBroadcast <= interactabilityTimeout;
}

void VelaHeadsetDiscovery::UpdateMarkedForRemovalStatus() {
    // Goes over a copy of the ids, because listeners may add or remove headsets during the loop;
    // hence also the test for null.
    for (const std::string& id : GetAllHeadsets()) {
        VelaCustomHeadsetInfo* headset = GetHeadset(id);
        if (!headset || headset->isManual) continue;
        bool gone = !headset->isConnected && Time::Now() - headset->lastBroadcast > removalTimeout;
        // Listeners are told only when the mark changes, not at each check.
        if (std::exchange(headset->markedForRemoval, gone) != gone) NotifyHeadsetUpdated(id);
    }
}

void VelaHeadsetDiscovery::NotifyHeadsetUpdated(const std::string& uniqueId) {
    if (VelaCustomHeadsetInfo* headset = GetHeadset(uniqueId)) onHeadsetUpdated(*headset);
}

/// While the station was asleep, it could hear no headset: so none counts as silent.
void VelaHeadsetDiscovery::OnPause(bool paused) {
    if (paused) return;
    // Headsets already marked keep their old time, and so stay unlisted until they announce
    // themselves again.
    for (auto& [key, headset] : discoveredHeadsets)
        if (!headset.markedForRemoval) headset.lastBroadcast = Time::Now();
}

} // namespace lumora
