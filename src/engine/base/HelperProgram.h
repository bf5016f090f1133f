#pragma once

#include <string_view>
#include <sys/types.h>

namespace lumora {

/// A small program of ours that does what a bad file could make crash, hang or eat all memory. It is installed beside
/// the player. Any thread may use a HelperProgram, one at a time.
class HelperProgram {
public:
    HelperProgram() = default;
    HelperProgram(const HelperProgram&) = delete;
    HelperProgram& operator=(const HelperProgram&) = delete;
    ~HelperProgram() { Kill(); }

    /// Starts the program with these open files as its standard input and output; without an output its words are
    /// dropped. Throws std::system_error.
    void Start(std::string_view name, int input, int output = -1);
    bool Started() const { return process > 0; }
    /// Whether the program has ended by itself. If so, `signal` is the signal that ended it, or 0.
    bool HasEnded(int& signal);
    /// Ends the program. A large one takes a while to go: with `wait` off, ask HasEnded later.
    void Kill(bool wait = true);

private:
    pid_t process = 0;
};

} // namespace lumora
