/*
 * Packs and unpacks gzip data in memory. Both directions prepare a zlib stream and hand it to one
 * shared loop, which gathers the output, frees the stream and throws unless the stream reached its
 * end within the limit.
 */
#include "engine/base/Gzip.h"

#include <stdexcept>

#include <zlib.h>

namespace lumora {

/// The largest window, in gzip's frame.
static constexpr int gzipWindow = 15 + 16;

/// Runs a prepared zlib stream to its end, and frees it.
static std::string ThroughZlib(z_stream& stream, std::string_view bytes, int (*step)(z_streamp, int),
                               int (*end)(z_streamp), size_t longest) {
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(bytes.data()));
    stream.avail_in = uInt(bytes.size());
    std::string all;
    int status = Z_OK;
    // The limit is checked after each part, so `all` passes it by 16384 bytes at most before the
    // loop stops.
    for (char part[1 << 14]; status != Z_STREAM_END && all.size() <= longest;) {
        stream.next_out = reinterpret_cast<Bytef*>(part);
        stream.avail_out = sizeof part;
        status = step(&stream, Z_FINISH);
        all.append(part, sizeof part - stream.avail_out);
        // Room left over means that zlib has no more to give: 40000 bytes come as 16384, 16384 and
        // 7232.
        if (stream.avail_out > 0) break;
    }
    end(&stream);
    if (status != Z_STREAM_END || all.size() > longest)
        throw std::runtime_error("it is no gzip data, or is cut short or too long");
    return all;
}

std::string Gzip(std::string_view bytes, int level) {
    z_stream stream{};
    deflateInit2(&stream, level, Z_DEFLATED, gzipWindow, 8, Z_DEFAULT_STRATEGY);
    return ThroughZlib(stream, bytes, deflate, deflateEnd, std::string::npos - 1);
}

std::string Gunzip(std::string_view bytes, size_t longest) {
    z_stream stream{};
    inflateInit2(&stream, gzipWindow);
    return ThroughZlib(stream, bytes, inflate, inflateEnd, longest);
}

} // namespace lumora
