#pragma once

#include "app/Options.h"

#include <memory>

namespace lumora {

/// The program: everything that it consists of, in the order in which it starts.
class Player {
public:
    explicit Player(Options options);
    ~Player();
    /// Plays until the user leaves, or until all that was asked for is done. Gives the exit code.
    int Run();

private:
    void OpenDisplay();
    void LoadSettings();
    void BuildScene();
    void RememberWindow();

    Options options;
    struct Parts;
    std::unique_ptr<Parts> parts;
};

} // namespace lumora
