#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Places the visible children of its element in a row or a column, and makes the element as long as that.
class SkinFlexLayout : public Component {
public:
    void DoLayout();

private:
    bool isLayingOut = false;
};

} // namespace lumora
