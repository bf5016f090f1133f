/*
 * Packs ButtonColors into StateColours by position, so the order of the seven matters.
 */
#include "foundation/edition/ColorSettings.h"

#include "engine/ui/Widgets.h"

namespace lumora {

ButtonColors::operator StateColours() const {
    return {normal, highlighted, pressed, selected, disabled, multiplier, fade};
}

} // namespace lumora
