#pragma once

#include "session/LiveView.h"

namespace lumora {

/// Repeats clicks between devices. A click is known by the path of its object, the component there, and one of that
/// component's methods; of these only those in MethodTable can be called.
class CameraSync : public Component, public Singleton<CameraSync> {
public:
    /// Reports a click of this device.
    void SendClick(std::string_view desc, std::string_view target, std::string_view component, std::string_view method,
                   std::string_view parameters = {});
    /// Does what another device's user has done. The live view has decided that it may.
    void ReceiveClick(const LiveView::LiveClick& click);
    /// Does something on another user's behalf: no click that comes of it is reported.
    void Repeat(const std::function<void()>& action);
    bool IsRepeating() const { return receiving; }

    void Awake() override { Claim(*this); }

private:
    bool receiving = false;
};

} // namespace lumora
