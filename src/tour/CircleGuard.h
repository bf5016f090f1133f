#pragma once

namespace lumora {

/// Stops a tour whose nodes lead on by themselves in a circle, so that none of them is ever seen.
class CircleGuard {
public:
    /// Asked before each change of node or tour. After many in a row with nothing seen between them it is false, until
    /// something has been seen; user and author are told.
    bool AllowsChange();

private:
    int unseenChanges = 0;
    double lastChange = 0;
};

} // namespace lumora
