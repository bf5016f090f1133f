#pragma once

#include "engine/scene/Component.h"

namespace lumora {

/// The edition's server takes part in the start: it is asked for the configuration while the program comes up, and
/// nobody waits for its answer. Without a server there is nothing to do.
class ServerStart : public Component {
public:
    void Start() override;

private:
    Routine Configure();
    Routine AskOlderServer();
    static void ApplyStartValues();

    bool fetched = false;
    /// Some tour, in this run.
    bool hasOpened = false;
};

} // namespace lumora
