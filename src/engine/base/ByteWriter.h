#pragma once

#include "engine/base/Maths.h"

#include <bit>
#include <concepts>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <vector>

namespace lumora {

/// A record that names its fields once, for writing, reading and comparing: `static auto Fields(auto& of) { return
/// std::tie(of.name, of.score); }` A record type with `static constexpr bool mayBeMissing = true` has a byte before it
/// that tells whether the record is there.
template <class T>
concept WireRecord = requires(T& record) {
    T::Fields(record);
};
template <class T>
concept OptionalRecord = WireRecord<T> && requires {
    requires T::mayBeMissing;
};

/// Puts values into bytes as any device reads them with a ByteReader.
class ByteWriter {
public:
    // A number of a fixed size, the lowest byte first.
    void U8(uint8_t value) { bytes.push_back(char(value)); }
    void U16(uint16_t value) { Fixed(value); }
    void U32(uint32_t value) { Fixed(value); }
    void U64(uint64_t value) { Fixed(value); }
    void F32(float value) { Fixed(std::bit_cast<uint32_t>(value)); }
    void F64(double value) { Fixed(std::bit_cast<uint64_t>(value)); }

    // As many bytes as the number needs: one below 128, or from -64 to 63.
    void Unsigned(uint64_t value);
    void Signed(int64_t value) { Unsigned(uint64_t(value) << 1 ^ uint64_t(value >> 63)); }

    /// UTF-8 behind its length. An empty text and a missing one are written differently.
    void Text(std::optional<std::string_view> text);
    void Raw(std::string_view data) { bytes.append(data); }
    /// Bytes that are no text, behind their length.
    void Data(const std::vector<uint8_t>& data);

    /// Any value or record, each in the form of its type: whole numbers of 32 bits and more, and enumerations, take as
    /// many bytes as they need.
    template <class T> void Write(const T& value) {
        if constexpr (WireRecord<T>) {
            if constexpr (OptionalRecord<T>) U8(1);
            std::apply([this](auto&... fields) { (this->Write(fields), ...); }, T::Fields(value));
        } else if constexpr (std::is_enum_v<T>)
            Signed(int64_t(value));
        else if constexpr (std::same_as<T, bool> || std::same_as<T, uint8_t>)
            U8(uint8_t(value));
        else if constexpr (std::same_as<T, uint16_t>)
            U16(value);
        else if constexpr (std::unsigned_integral<T>)
            Unsigned(value);
        else if constexpr (std::signed_integral<T>)
            Signed(value);
        else if constexpr (std::same_as<T, float>)
            F32(value);
        else if constexpr (std::same_as<T, double>)
            F64(value);
        else if constexpr (std::same_as<T, glm::vec3>)
            F32(value.x), F32(value.y), F32(value.z);
        else if constexpr (std::same_as<T, std::vector<uint8_t>>)
            Data(value);
        else
            Text(value);
    }

    const std::string& Bytes() const { return bytes; }
    std::string Take() { return std::move(bytes); }

private:
    template <std::unsigned_integral T> void Fixed(T value) {
        for (size_t i = 0; i < sizeof value; i++) U8(uint8_t(value >> 8 * i));
    }
    std::string bytes;
};

} // namespace lumora
