#pragma once

#include "app/Options.h"
#include "app/Walk.h"

#include <memory>

namespace lumora {

/// The whole program: all its parts, in the order in which they start.
class Player {
public:
    explicit Player(Options options);
    ~Player();
    /// Runs until the user leaves, or until everything in the options is done. Returns the exit code.
    int Run();

    /// Builds the scene, in a world with its renderer, pointers, interface and headset. Call this after the settings
    /// are loaded.
    static void BuildScene(std::string firstTour);

private:
    void OpenDisplay();
    void LoadEdition();
    void LoadSettings();
    void RememberWindow();

    Options options;
    Ref<Walk> walk;
    struct Parts;
    std::unique_ptr<Parts> parts;
};

} // namespace lumora
