/*
 * Wraps an anonymous memfd in an object that owns its descriptor. Writes and reads name their own
 * offsets, so they leave the descriptor's position at the start.
 */
#include "engine/base/MemoryFile.h"

#include <sys/mman.h>
#include <system_error>
#include <unistd.h>

namespace lumora {

MemoryFile::MemoryFile(size_t size) : number(memfd_create("lumora", MFD_CLOEXEC)) {
    Check(number >= 0);
    Check(ftruncate(number, off_t(size)) == 0);
}

// The delegated constructor has finished before the loop, so a failed write still runs the
// destructor, which closes the descriptor.
MemoryFile::MemoryFile(std::string_view content) : MemoryFile(size_t(0)) {
    for (size_t done = 0; done < content.size();) {
        ssize_t written = pwrite(number, content.data() + done, content.size() - done, off_t(done));
        Check(written > 0);
        done += size_t(written);
    }
}

MemoryFile::~MemoryFile() {
    if (number >= 0) close(number);
}

std::string MemoryFile::Content(size_t most) const {
    std::string content(most, 0);
    size_t size = 0;
    // A read may bring less than was asked; the loop ends at `most`, at the file's end or on an
    // error.
    for (ssize_t count; (count = pread(number, content.data() + size, most - size, off_t(size))) > 0;)
        size += size_t(count);
    content.resize(size);
    return content;
}

void MemoryFile::Check(bool done) const {
    if (!done) throw std::system_error(errno, std::generic_category());
}

} // namespace lumora
