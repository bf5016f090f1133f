#pragma once

#include "engine/scene/Input.h"

namespace lumora {

/// Lets the key that is held act again and again after a while, as when typing.
class KeyRepeat {
public:
    bool Acts(Key key);

private:
    Key latest = Key::None;
    double next = 0;
};

} // namespace lumora
