#pragma once

namespace lumora {

class SkinElement;

/// Whether the element is a button, or a picture in one, whose author calls it "close".
bool IsCloseButton(const SkinElement& element);

/// For the escape key: closes a skin's own pop-up by pressing the topmost visible element that does so. This is a
/// button whose author calls it "close", the background behind the pop-up, or the mark whose card is open. False when
/// there is none, or only one that has stayed after it was pressed in this way.
bool PressCloseInSkin();

} // namespace lumora
