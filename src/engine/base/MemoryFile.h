#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// A file without a name, to be shared with a HelperProgram. Its constructors throw std::system_error.
class MemoryFile {
public:
    /// A file with this content, ready to be read from its start.
    explicit MemoryFile(std::string_view content);
    /// A file of `size` zero bytes.
    explicit MemoryFile(size_t size);
    MemoryFile(const MemoryFile&) = delete;
    MemoryFile& operator=(const MemoryFile&) = delete;
    ~MemoryFile();

    int Number() const { return number; }
    /// The file's present content, but no more than `most` bytes.
    std::string Content(size_t most) const;

private:
    void Check(bool done) const;
    int number;
};

} // namespace lumora
