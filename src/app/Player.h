#pragma once

#include "app/Options.h"
#include "app/Walk.h"

#include <memory>

namespace lumora {

/// The program: everything that it consists of, in the order in which it starts.
class Player {
public:
    explicit Player(Options options);
    ~Player();
    /// Plays until the user leaves, or until all that was asked for is done. Gives the exit code.
    int Run();

    /// Who stands where, in a world with its renderer, pointers, interface and headset, after the settings are loaded.
    static void BuildScene(std::string firstTour);

private:
    void OpenDisplay();
    void LoadSettings();
    void RememberWindow();

    Options options;
    Ref<Walk> walk;
    struct Parts;
    std::unique_ptr<Parts> parts;
};

} // namespace lumora
