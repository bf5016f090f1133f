#pragma once

#include <cstdint>
#include <cstdio>

struct AVIOContext;

namespace lumora {

/// A file from a server that sends it only from its start. The part that has come is kept in a temporary file without a
/// name, so that it can be read in any order: many films have their index at their end.
class KeptDownload {
public:
    /// `connection` has a known size, and must outlive this. Throws std::runtime_error when nothing can be kept.
    explicit KeptDownload(AVIOContext& connection);
    KeptDownload(const KeptDownload&) = delete;
    ~KeptDownload();

    AVIOContext* Reader() const { return reader; }

private:
    int Read(uint8_t* into, int room);
    int64_t Seek(int64_t offset, int from);

    AVIOContext& connection;
    std::FILE* file;
    AVIOContext* reader = nullptr;
    int64_t size, kept = 0, position = 0;
};

} // namespace lumora
