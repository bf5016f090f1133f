#pragma once

namespace lumora {

/// A button in a corner of the view that shows and hides the last lines of the log: a headset has no terminal.
class VRButtonDebug {
public:
    /// When the edition disables the button, it shows only while the preference `showDebugTools` is on.
    static void Build();
};

} // namespace lumora
