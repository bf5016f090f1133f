#include "engine/sound/KeptDownload.h"

#include "engine/base/Failure.h"

extern "C" {
#include <libavformat/avio.h>
#include <libavutil/error.h>
#include <libavutil/mem.h>
}

#include <unistd.h>

namespace lumora {

KeptDownload::KeptDownload(AVIOContext& connection)
    : connection(connection), file(std::tmpfile()), size(avio_size(&connection)) {
    if (!file) throw Failed(Failure::Kind::NoRoom);
    constexpr int bufferSize = 32 << 10;
    reader = avio_alloc_context(
        static_cast<uint8_t*>(av_malloc(bufferSize)), bufferSize, 0, this,
        [](void* self, uint8_t* into, int room) { return static_cast<KeptDownload*>(self)->Read(into, room); }, nullptr,
        [](void* self, int64_t offset, int from) { return static_cast<KeptDownload*>(self)->Seek(offset, from); });
}

KeptDownload::~KeptDownload() {
    av_freep(&reader->buffer);
    avio_context_free(&reader);
    std::fclose(file);
}

int KeptDownload::Read(uint8_t* into, int room) {
    if (position >= size) return AVERROR_EOF;
    while (kept <= position) {
        int come = avio_read_partial(&connection, into, room);
        // The end has come before the last byte.
        if (come <= 0) return come < 0 && come != AVERROR_EOF ? come : AVERROR(EIO);
        if (pwrite(fileno(file), into, come, kept) != come) return AVERROR(ENOSPC);
        kept += come;
    }
    ssize_t got = pread(fileno(file), into, room, position);
    if (got <= 0) return AVERROR(EIO);
    position += got;
    return int(got);
}

int64_t KeptDownload::Seek(int64_t offset, int from) {
    if (from == AVSEEK_SIZE) return size;
    // FFmpeg turns every other kind of seek into an absolute one.
    if (from != SEEK_SET || offset < 0) return AVERROR(EINVAL);
    return position = offset;
}

} // namespace lumora
