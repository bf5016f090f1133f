#pragma once

#include <string_view>
#include <sys/types.h>

namespace lumora {

/// A small program of ours that does what a bad file could make crash, hang or eat all memory. It is installed beside
/// this one. Any thread, one at a time.
class HelperProgram {
public:
    HelperProgram() = default;
    HelperProgram(const HelperProgram&) = delete;
    HelperProgram& operator=(const HelperProgram&) = delete;
    ~HelperProgram() { Kill(); }

    /// These open files become its standard input and output; without an output it can say nothing. Throws
    /// std::system_error.
    void Start(std::string_view name, int input, int output = -1);
    bool Started() const { return process > 0; }
    /// Whether it has ended by itself. Then `signal` is what ended it, or 0.
    bool HasEnded(int& signal);
    /// It takes a while to go when it is large. Who does not wait for that asks HasEnded later.
    void Kill(bool wait = true);

private:
    pid_t process = 0;
};

} // namespace lumora
