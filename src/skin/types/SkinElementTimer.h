#pragma once

#include "skin/elements/SkinElementSubComponent.h"

namespace lumora {

/// Does its element's "activate" actions and, after a while, its "deactivate" actions: once, or by turns for ever. It
/// also runs while it is hidden.
class SkinElementTimer : public SkinElementSubComponent {
public:
    ~SkinElementTimer() override { running.Stop(); }
    void InitElement() override;
    /// Starts anew, with so many seconds.
    bool SetValue(const std::string& seconds, const std::string&) override;

private:
    void RunTimer(bool atOnce);
    Routine Run(bool atOnce);
    Routine WaitOut();
    void Switch(bool active);

    /// Milliseconds.
    float timeout = 0;
    bool toggles = false;
    /// It was started on all devices of a session.
    bool everywhere = false;
    /// Its actions are being done.
    bool switching = false;
    /// Counts the starts: a run that is not the last one does nothing more.
    int starts = 0;
    RoutineHandle running;
};

} // namespace lumora
