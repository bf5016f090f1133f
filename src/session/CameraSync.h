#pragma once

#include "session/LiveView.h"

#include <deque>

namespace lumora {

/// Repeats clicks between devices. A click is identified by the path of its object, a component there, and a method of
/// that; only methods that MethodTable holds for other devices can be called.
class CameraSync : public Component, public Singleton<CameraSync> {
public:
    /// Reports a click of this device.
    void SendClick(std::string_view desc, std::string_view target, std::string_view component, std::string_view method,
                   std::string_view parameters = {});
    /// Repeats a click of another device's user. LiveView has decided that this is allowed. Clicks on what does not
    /// stand here yet wait for it, as do those on the interface of a tour that has yet to begin, and all after them.
    void ReceiveClick(const LiveView::LiveClick& click);
    /// Call this when the state that those clicks have led to comes by itself.
    void ForgetWaiting() { waiting.clear(); }
    /// Runs an action for another user: the clicks that it causes are not reported.
    void Repeat(const std::function<void()>& action);

    void Awake() override;

private:
    struct WaitingClick {
        LiveView::LiveClick click;
        /// The place of its user.
        std::string place;
    };
    /// Repeats what has waited, unless its guide has gone on to another place or leads no more.
    Routine CatchUp();
    void Perform(const LiveView::LiveClick& click);

    std::deque<WaitingClick> waiting;
    RoutineHandle catchingUp;
};

} // namespace lumora
