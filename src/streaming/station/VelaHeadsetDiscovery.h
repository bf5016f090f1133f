#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "streaming/station/ManualHeadsetStorage.h"

#include <map>
#include <string>
#include <vector>

namespace lumora {

class PlayerScript;

/// The station's data about a headset.
struct VelaCustomHeadsetInfo {
    /// The serial number and the address, so that every headset is listed once.
    std::string uniqueId;
    std::string serverIP;
    int velaServerPort = 0;
    /// The name that the headset gives itself.
    std::string userName, deviceSerial;
    /// The last name that its user had in the guided session.
    std::string nameInSession;
    /// The time of its last announcement, and of the first one after a silence.
    double lastBroadcast = 0, speaksSince = 0;

    bool isConnected = false, isConnecting = false;
    /// The link was lost while the headset's picture was open.
    bool wasConnectionLost = false;
    /// The headset's picture is open.
    bool isViewed = false;
    /// The entry was made by hand: it stays until the guide removes it.
    bool isManual = false;
    /// The headset was silent for so long that it is no longer listed.
    bool markedForRemoval = false;

    static VelaCustomHeadsetInfo CreateManual(const ManualHeadsetStorage::ManualHeadsetEntry& entry);
    /// The guide's name for the headset, the last one of its user in the guided session, the headset's own name, or
    /// "Unknown".
    std::string DisplayName() const;
    /// The guide's name for the headset; empty: none.
    std::string GivenName() const;
    /// An empty name removes the guide's name.
    void GiveName(std::string_view name) const;

private:
    /// Whether another headset has the same serial number. Computers that were copied from a single installation do:
    /// there, the guide's name belongs to one address. They speak at the same time; a headset that gets another address
    /// is silent at the old one.
    bool HasTwin() const;
};

/// The headsets that a guide's station knows: those that announce themselves in the network, and those entered by hand.
class VelaHeadsetDiscovery : public Component, public Singleton<VelaHeadsetDiscovery> {
public:
    /// In seconds of silence.
    double interactabilityTimeout = 10, removalTimeout = 30;

    /// Called when a headset has announced itself. Port 0 means that it offers no view, and is ignored.
    void OnHeadsetDiscovered(const std::string& address, int velaServerPort, const std::string& userName,
                             const std::string& deviceSerial);
    void RegisterManualHeadset(const VelaCustomHeadsetInfo& headset);
    void RemoveHeadset(const std::string& uniqueId);

    /// Null for an unknown headset. After changing the data, call NotifyHeadsetUpdated.
    VelaCustomHeadsetInfo* GetHeadset(const std::string& uniqueId);
    VelaCustomHeadsetInfo* FindHeadsetByServerIP(const std::string& address);
    /// By their names, without those that were silent for too long.
    std::vector<std::string> GetHeadsetsSorted();
    std::vector<std::string> GetAllHeadsets() const;
    /// False when the headset was silent for a while and may be gone.
    bool IsHeadsetInteractable(const std::string& uniqueId) const;

    void NotifyHeadsetUpdated(const std::string& uniqueId);
    Event<const VelaCustomHeadsetInfo&> onHeadsetUpdated;
    Event<const std::string&> onHeadsetRemoved;

    void Awake() override;
    void OnPause(bool paused) override;

private:
    void UpdateMarkedForRemovalStatus();
    void TakeName(const PlayerScript& visitor);

    std::map<std::string, VelaCustomHeadsetInfo> discoveredHeadsets;
};

} // namespace lumora
