#pragma once

#include "session/LiveView.h"

namespace lumora {

/// Repeats clicks between devices. A click is identified by the path of its object, a component there, and a method of
/// that; only methods in MethodTable can be called.
class CameraSync : public Component, public Singleton<CameraSync> {
public:
    /// Reports a click of this device.
    void SendClick(std::string_view desc, std::string_view target, std::string_view component, std::string_view method,
                   std::string_view parameters = {});
    /// Repeats a click of another device's user. LiveView has decided that this is allowed.
    void ReceiveClick(const LiveView::LiveClick& click);
    /// Runs an action for another user: the clicks that it causes are not reported.
    void Repeat(const std::function<void()>& action);
    bool IsRepeating() const { return receiving; }

    void Awake() override { Claim(*this); }

private:
    bool receiving = false;
};

} // namespace lumora
