#pragma once

namespace lumora {

/// A button in a corner of the view that shows and hides the last lines of the log: a headset has no terminal.
class VRButtonDebug {
public:
    /// Nothing where the edition disables it.
    static void Build();
};

} // namespace lumora
