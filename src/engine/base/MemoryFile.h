#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// A file without a name, to be shared with a HelperProgram. Its constructors throw std::system_error.
class MemoryFile {
public:
    /// Its position is at its start.
    explicit MemoryFile(std::string_view content);
    /// So many zeros.
    explicit MemoryFile(size_t size);
    MemoryFile(const MemoryFile&) = delete;
    MemoryFile& operator=(const MemoryFile&) = delete;
    ~MemoryFile();

    int Number() const { return number; }
    /// What it holds now, but no more than that.
    std::string Content(size_t most) const;

private:
    void Check(bool done) const;
    int number;
};

} // namespace lumora
