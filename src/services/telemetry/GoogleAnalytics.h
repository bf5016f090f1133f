#pragma once

#include "engine/scene/Component.h"

#include <string>

namespace lumora {

/// Counts a start of the program with the measurement service that the edition names, once the user agrees to be
/// counted.
class GoogleAnalytics : public Component {
public:
    /// Does nothing in an edition that names no such service.
    static void Build();
    void Start() override { StartRoutine(SendEvent("my_new_event")); }

private:
    Routine SendEvent(std::string name);
};

} // namespace lumora
