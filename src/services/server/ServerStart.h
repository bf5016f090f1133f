#pragma once

#include "engine/scene/Component.h"

namespace lumora {

/// The part of the edition's server in the start: its configuration is requested while the program starts, but the
/// start does not wait for the answer. Does nothing without a server.
class ServerStart : public Component {
public:
    void Start() override;

private:
    Routine Configure();
    Routine AskOlderServer();
    static void ApplyStartValues();

    bool fetched = false;
    /// Whether any tour has been opened in this run.
    bool hasOpened = false;
};

} // namespace lumora
