#pragma once

namespace lumora {

/// What Escape does to a skin's own pop-up: presses the topmost thing in view that closes one, which is a button whose
/// author calls it "close", or a curtain behind it. False when there is none, or only one that was pressed so before
/// and has stayed.
bool PressCloseInSkin();

} // namespace lumora
