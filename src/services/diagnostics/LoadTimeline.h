#pragma once

#include "engine/scene/Component.h"

namespace lumora {

/// Logs how many frames each node takes to load. Only in builds with LUMO_DIAG.
class LoadTimeline : public Component {
public:
    static void Build();
    void Awake() override;
    void Update() override;
    void OnQuit() override;
};

} // namespace lumora
