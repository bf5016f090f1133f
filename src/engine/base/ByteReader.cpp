/*
 * Takes values from the front of `rest`. Every read ends in Raw, and a failure empties `rest`, so
 * callers can read everything and check once at the end.
 */
#include "engine/base/ByteReader.h"

#include "engine/base/Texts.h"

namespace lumora {

std::string_view ByteReader::Raw(size_t size) {
    if (size > rest.size()) {
        Fail();
        return {};
    }
    std::string_view data = rest.substr(0, size);
    rest.remove_prefix(size);
    return data;
}

uint64_t ByteReader::Unsigned() {
    uint64_t value = 0;
    for (int shift = 0; shift < 64; shift += 7) {
        uint8_t byte = U8();
        // Nine bytes give 63 bits, so the tenth may only add one.
        if (shift == 63 && byte > 1) break;
        value |= uint64_t(byte & 0x7F) << shift;
        if (byte < 0x80) return value;
    }
    Fail();
    return 0;
}

int64_t ByteReader::Signed() {
    uint64_t value = Unsigned();
    // The lowest bit holds the sign: 4 gives 2, and 3 gives 1 ^ -1 = -2.
    return int64_t(value >> 1) ^ -int64_t(value & 1);
}

std::vector<uint8_t> ByteReader::Data() {
    std::string_view data = Raw(Unsigned());
    return {data.begin(), data.end()};
}

std::optional<std::string> ByteReader::Text() {
    uint64_t length = Unsigned();
    // 0 means no text, 1 an empty one, and 4 a text of three bytes.
    if (length == 0) return {};
    std::string_view text = Raw(length - 1);
    if (!IsUtf8(text)) Fail();
    if (failed) return {};
    return std::string(text);
}

} // namespace lumora
