#include "engine/base/ByteReader.h"
#include "engine/scene/Object.h"
#include "foundation/storage/VelaLogging.h"
#include "streaming/transport/VelaNetworkTransformView.h"
#include "streaming/transport/VelaWebSocketManager.h"

#include <set>

namespace lumora {

// Messages about the objects that the devices in a room share.

namespace {

constexpr std::string_view asksForObject("\x0C\x17\0\0", 4), makesObject("\x17\x0C\0\0", 4),
    listsObjects("\x13\x5D\x0C\x17", 4), movesObjects("\x13\x5D\0\0", 4);
/// The length of the field for a device's id.
constexpr size_t idSize = 13;

} // namespace

void VelaWebSocketManager::InstantiateNetworkObject(const std::string& templateName) {
    if (!wsJoinedRoom || !templates.contains(templateName)) return;
    ByteWriter request;
    request.Raw(asksForObject);
    std::string owner = wsid;
    owner.resize(idSize);
    request.Raw(owner);
    request.U32(0);
    request.Raw(templateName);
    Send(request.Bytes(), VelaWebSocketSendType::RoomMaster, VelaWebSocketDataFormat::NetworkInfo);
}

/// Objects that belong to the scene are moved by the room's master, until another device takes them.
void VelaWebSocketManager::OwnSceneViews(const std::string& from) {
    for (auto& [id, view] : std::map(views.All())) {
        if (!view || !view->templateName.empty() || (!from.empty() && view->ownerID != from)) continue;
        view->ownerID = wsid;
        view->SetIsOwner(true);
    }
}

void VelaWebSocketManager::HearNetworkInfo(std::string_view data) {
    ByteReader reader(data);
    std::string_view tag = reader.Raw(4);
    if (tag == movesObjects) return views.Receive(reader.Raw(reader.Left()));
    if (tag == listsObjects) return HearViewList(reader.Raw(reader.Left()));
    if (tag != asksForObject && tag != makesObject) return;
    std::string owner(reader.Raw(idSize));
    owner = owner.substr(0, owner.find('\0'));
    reader.U32();
    if (tag == makesObject) {
        if (reader.Left() < 4) return;
        std::string name(reader.Raw(reader.Left() - 4));
        return MakeView(owner, name, int(reader.U32()));
    }
    // Only the room's master gives numbers to objects.
    std::string name(reader.Raw(reader.Left()));
    if (reader.Failed() || !wsRoomMaster) return;
    int viewID = 1;
    while (views.Find(viewID)) viewID++;
    ByteWriter answer;
    answer.Raw(makesObject);
    answer.Raw(data.substr(tag.size()));
    answer.U32(uint32_t(viewID));
    Send(answer.Bytes(), VelaWebSocketSendType::Others, VelaWebSocketDataFormat::NetworkInfo);
    MakeView(owner, name, viewID);
}

void VelaWebSocketManager::MakeView(const std::string& owner, const std::string& templateName, int viewID) {
    auto made = templates.find(templateName);
    if (made == templates.end() || views.All().size() > NetworkViews::maximumTransformViewCount)
        return VelaLogging::Warning("Missing template " + templateName, "VelaWebSocket");
    if (views.Find(viewID)) return;
    Object& object = Object::Create(fmt::format("view_{}_{}", viewID, templateName), GetObject());
    auto& view = object.Add<VelaNetworkTransformView>();
    view.viewID = viewID;
    view.overRoom = true;
    view.ownerID = owner;
    view.templateName = templateName;
    views.Register(view);
    made->second(object);
    if (owner == wsid) view.SetIsOwner(true);
}

void VelaWebSocketManager::SendViewList() {
    ByteWriter list;
    list.Raw(listsObjects);
    for (auto& [id, view] : views.All()) {
        if (!view || view->templateName.size() > 255 || view->ownerID.size() > 255) continue;
        list.U8(uint8_t(view->ownerID.size()));
        list.U8(uint8_t(view->templateName.size()));
        list.U8(4);
        list.U8(0);
        list.Raw(view->ownerID);
        list.Raw(view->templateName);
        list.U32(uint32_t(id));
    }
    Send(list.Bytes(), VelaWebSocketSendType::Others, VelaWebSocketDataFormat::NetworkInfo);
}

/// Objects that are missing in the list no longer exist.
void VelaWebSocketManager::HearViewList(std::string_view data) {
    ByteReader reader(data);
    std::set<int> listed;
    while (reader.Left() > 0) {
        uint8_t ownerSize = reader.U8(), nameSize = reader.U8();
        reader.U16();
        std::string owner(reader.Raw(ownerSize)), name(reader.Raw(nameSize));
        int viewID = int(reader.U32());
        if (reader.Failed()) return;
        listed.insert(viewID);
        // The number may now belong to another object.
        if (auto* old = views.Find(viewID); old && old->templateName != name)
            RemoveViews([old](const VelaNetworkTransformView& view) { return &view == old; });
        if (VelaNetworkTransformView* known = views.Find(viewID))
            known->ownerID = owner;
        else
            MakeView(owner, name, viewID);
    }
    RemoveViews([&](const VelaNetworkTransformView& view) { return !listed.contains(view.viewID); });
}

/// Objects that belong to the scene are not removed.
void VelaWebSocketManager::RemoveViews(const std::function<bool(const VelaNetworkTransformView&)>& which) {
    for (auto& [id, view] : std::map(views.All())) {
        if (!view || view->templateName.empty() || !which(*view)) continue;
        Object& object = view->GetObject();
        views.Unregister(*view);
        object.Destroy();
    }
}

} // namespace lumora
