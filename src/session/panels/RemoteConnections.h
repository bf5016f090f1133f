#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/ui/Graphic.h"

#include <string>
#include <string_view>

namespace lumora {

class RemoteElement;

/// The headsets that this station knows, over runs: those that looked for a session, and addresses that were typed.
class RemoteConnections : public Component, public Singleton<RemoteConnections> {
public:
    struct RemoteConnection {
        bool isOnline = false;
        std::string deviceIp;
        int devicePort = 12346;
        std::string deviceId;
        /// Real seconds since the start.
        double lastBroadcast = never;
        std::string tourFile, tourNode, previewUrl;
    };
    static constexpr double never = -100000;
    /// Anybody in the network can make itself heard: the one that was silent for the longest time makes room.
    static constexpr size_t mostConnections = 200;

    /// By address.
    static inline OrderedMap<RemoteConnection> remoteConnections;
    /// Adds a headset, or changes what is known of it. `seenNow`: it has just made itself heard.
    static void AddRemoteConnection(RemoteConnection connection, bool seenNow = false);
    static void RemoveRemoteConnection(const std::string& ip);
    static void LoadRemoteConnections();
    static void SaveRemoteConnections();

    void Awake() override;
    void Update() override;
    /// Makes the list for them. It has rows only while it is shown.
    void BuildList(Rectangle& panel);
    /// A row for each of them, those that are there above.
    void FillList();

    /// Each the other way round when it is asked for again.
    void SortByIp();
    void SortBySerial();
    void SortByOnline();

private:
    enum class Order { None, Ip, Serial, Online };
    template <class Key> void Sort(Order by, bool ascendingFirst, Key key);
    bool IsShown() const;
    void CreateElement(const std::string& ip);
    std::vector<RemoteElement*> Rows() const;

    Ref<Rectangle> remoteList;
    Order sortedBy = Order::None;
    bool ascending = false;
    double lastAutoConnect = never;
};

} // namespace lumora
