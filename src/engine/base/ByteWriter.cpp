/*
 * Writes numbers in groups of seven bits: 300 becomes 0xAC 0x02.
 */
#include "engine/base/ByteWriter.h"

namespace lumora {

void ByteWriter::Unsigned(uint64_t value) {
    for (; value >= 0x80; value >>= 7) U8(uint8_t(value | 0x80));
    U8(uint8_t(value));
}

void ByteWriter::Text(std::optional<std::string_view> text) {
    // The shift by one keeps missing (0) apart from empty (1).
    Unsigned(text ? text->size() + 1 : 0);
    if (text) Raw(*text);
}

void ByteWriter::Data(const std::vector<uint8_t>& data) {
    Unsigned(data.size());
    bytes.append(data.begin(), data.end());
}

} // namespace lumora
