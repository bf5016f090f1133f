#pragma once

#include "engine/base/Event.h"
#include "engine/scene/Component.h"
#include "streaming/station/ManualHeadsetStorage.h"

#include <map>
#include <string>
#include <vector>

namespace lumora {

/// What the guide's station knows of one headset.
struct VelaCustomHeadsetInfo {
    /// Serial number and address, so that each is there once.
    std::string uniqueId;
    std::string serverIP;
    int velaServerPort = 0;
    /// What it calls itself.
    std::string userName, deviceSerial;
    /// When it was heard of last.
    double lastBroadcast = 0;

    bool isConnected = false, isConnecting = false;
    /// The link broke while its picture was open.
    bool wasConnectionLost = false;
    /// Its picture is open.
    bool isViewed = false;
    /// Entered by hand: it is there until the guide removes it.
    bool isManual = false;
    /// Silent for so long that it is no longer listed.
    bool markedForRemoval = false;

    static VelaCustomHeadsetInfo CreateManual(const ManualHeadsetStorage::ManualHeadsetEntry& entry);
    /// The guide's name for it, that of its visitor in the guided session, its own one, or "Unknown".
    std::string DisplayName() const;
};

/// The headsets that a guide's station knows: those that tell of themselves in the network, and those entered by hand.
class VelaHeadsetDiscovery : public Component, public Singleton<VelaHeadsetDiscovery> {
public:
    /// In seconds of silence.
    double interactabilityTimeout = 10, removalTimeout = 30;

    /// A headset has told of itself. Port 0: it shows nothing, so it is no news.
    void OnHeadsetDiscovered(const std::string& address, int velaServerPort, const std::string& userName,
                             const std::string& deviceSerial);
    void RegisterManualHeadset(const VelaCustomHeadsetInfo& headset);
    void RemoveHeadset(const std::string& uniqueId);

    /// Null for an unknown one. After a change of what it holds, tell with NotifyHeadsetUpdated.
    VelaCustomHeadsetInfo* GetHeadset(const std::string& uniqueId);
    VelaCustomHeadsetInfo* FindHeadsetByServerIP(const std::string& address);
    /// By their names, without those that were silent for too long.
    std::vector<std::string> GetHeadsetsSorted();
    std::vector<std::string> GetAllHeadsets() const;
    /// One that was silent for a while may be gone.
    bool IsHeadsetInteractable(const std::string& uniqueId) const;

    void NotifyHeadsetUpdated(const std::string& uniqueId);
    Event<const VelaCustomHeadsetInfo&> onHeadsetUpdated;
    Event<const std::string&> onHeadsetRemoved;

    void Awake() override;
    void OnPause(bool paused) override;

private:
    void UpdateMarkedForRemovalStatus();

    std::map<std::string, VelaCustomHeadsetInfo> discoveredHeadsets;
};

} // namespace lumora
