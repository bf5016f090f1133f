#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/ui/Graphic.h"

#include <string>
#include <string_view>

namespace lumora {

class RemoteElement;

/// The headsets that this station knows, kept over runs: those that looked for a session, and addresses that were
/// typed.
class RemoteConnections : public Component, public Singleton<RemoteConnections> {
public:
    struct RemoteConnection {
        bool isOnline = false;
        std::string deviceIp;
        int devicePort = 12346;
        std::string deviceId;
        /// In real seconds since the start.
        double lastBroadcast = never;
        std::string tourFile, tourNode, previewUrl;
    };
    static constexpr double never = -100000;
    /// A limit, since any device in the network can pretend to be a headset. When it is reached, the headset that was
    /// silent for the longest time is removed.
    static constexpr size_t mostConnections = 200;

    /// The headsets by address.
    static inline OrderedMap<RemoteConnection> remoteConnections;
    /// Adds a headset, or updates its data. `seenNow`: it has just sent a request.
    static void AddRemoteConnection(RemoteConnection connection, bool seenNow = false);
    static void RemoveRemoteConnection(const std::string& ip);
    static void LoadRemoteConnections();
    static void SaveRemoteConnections();

    void Awake() override;
    void Update() override;
    /// Makes the list. It has rows only while it is shown.
    void BuildList(Rectangle& panel);
    /// Makes a row for each headset; those that are present come first.
    void FillList();

    /// Sort the list. A second call reverses the order.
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
