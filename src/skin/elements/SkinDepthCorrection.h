#pragma once

#include "engine/scene/Object.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinCanvasHolder.h"

namespace lumora {

/// Lifts elements with a distance of their own off their canvases. Without it that distance only orders them.
class SkinDepthCorrection : public Component {
public:
    void LateUpdate() override {
        for (auto& holders : {SkinGlobals::WorldCanvasHolder, SkinGlobals::HotspotHolder})
            if (holders)
                for (auto* holder : holders->GetAllBelow<SkinCanvasHolder>()) holder->ApplyDescendantZDepth();
    }
};

} // namespace lumora
