#pragma once

#include "engine/scene/Object.h"
#include "foundation/values/Record.h"

namespace lumora {

/// A sound of a skin, which its actions and scripts play by its id.
class SkinSound : public Component {
public:
    /// `soundDict` has the values of the skin's entry: "id", "filename", "loop".
    void Init(const Record& soundDict);
};

} // namespace lumora
