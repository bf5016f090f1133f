#pragma once

#include "engine/scene/Input.h"

namespace lumora {

/// Repeats the key that is held after a while, again and again, as when typing.
class KeyRepeat {
public:
    bool Acts(Key key);

private:
    Key latest = Key::None;
    double next = 0;
};

} // namespace lumora
