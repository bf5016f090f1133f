#pragma once

#include "engine/scene/Component.h"

namespace lumora {

/// The part of the edition's server in the start: its configuration is requested while the program starts, but the
/// start does not wait for the answer. It is requested again when the internet is there at last, and on a screen
/// without a menu until the start tour opens, for which the server may have named a wrong address. Does nothing without
/// a server.
class ServerStart : public Component {
public:
    void Start() override;

private:
    Routine Configure();
    Routine AskOlderServer();
    void ListenForFailures();
    Routine AskAgain();
    Routine AskUntilOpen();
    static void ApplyStartValues();

    bool fetched = false;
    /// Whether any tour has been opened in this run.
    bool hasOpened = false;
    RoutineHandle asking;
};

} // namespace lumora
