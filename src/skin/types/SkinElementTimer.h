#pragma once

#include "foundation/ports/GuidedSession.h"
#include "skin/elements/SkinElementSubComponent.h"

namespace lumora {

/// Runs its element's "activate" actions and, after a while, its "deactivate" actions: once, or alternating for ever.
/// It also runs while the element is hidden.
class SkinElementTimer : public SkinElementSubComponent {
public:
    ~SkinElementTimer() override { running.Stop(); }
    void InitElement() override;
    /// Starts again with this time.
    bool SetValue(const std::string& seconds, const std::string&) override;

private:
    void RunTimer(bool atOnce);
    Routine Run(bool atOnce);
    Routine WaitOut();
    void Switch(bool active);

    /// Milliseconds.
    float timeout = 0;
    bool toggles = false;
    /// That of the action that has started the timer.
    GuidedSession::Reach reach{};
    /// On while the timer's actions run.
    bool switching = false;
    /// Counts the starts: only the last run continues.
    int starts = 0;
    RoutineHandle running;
};

} // namespace lumora
