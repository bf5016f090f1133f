#pragma once

namespace lumora {

/// Stops a tour whose nodes lead on by themselves in a circle, so that the viewer never sees one of them.
class CircleGuard {
public:
    /// Ask this before each change of node or tour. False after many changes in a row without anything seen between
    /// them, until something was seen again; user and author are told.
    bool AllowsChange();

private:
    int unseenChanges = 0;
    double lastChange = 0;
};

} // namespace lumora
