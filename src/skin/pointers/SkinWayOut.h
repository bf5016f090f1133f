#pragma once

namespace lumora {

class SkinElement;

/// Whether the element is a button, or a picture in one, whose author calls it "close".
bool IsCloseButton(const SkinElement& element);

/// For the escape key: the topmost visible element that closes a skin's own pop-up when it is pressed. This is a button
/// whose author calls it "close", the background behind the pop-up, or the mark whose card is open. Null when there is
/// none, or only one that has stayed after it was pressed in this way.
SkinElement* FindCloseInSkin();
/// Presses it; false when there is none.
bool PressCloseInSkin();

} // namespace lumora
