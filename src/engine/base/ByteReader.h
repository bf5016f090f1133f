#pragma once

#include "engine/base/ByteWriter.h"

namespace lumora {

/// Reads what a ByteWriter wrote, or what a stranger sent: past the end, and behind anything that no writer writes, it
/// has failed for good and gives zeros and empty texts.
class ByteReader {
public:
    /// The data must outlive the reader.
    explicit ByteReader(std::string_view data) : rest(data) {}

    uint8_t U8() { return Fixed<uint8_t>(); }
    uint16_t U16() { return Fixed<uint16_t>(); }
    uint32_t U32() { return Fixed<uint32_t>(); }
    uint64_t U64() { return Fixed<uint64_t>(); }
    float F32() { return std::bit_cast<float>(U32()); }
    double F64() { return std::bit_cast<double>(U64()); }
    uint64_t Unsigned();
    int64_t Signed();
    std::optional<std::string> Text();
    std::string_view Raw(size_t size);
    std::vector<uint8_t> Data();

    /// Leaves the value as it is when the data has none for it. A number that does not fit the value's type is a
    /// failure.
    template <class T> void Read(T& value) {
        if constexpr (WireRecord<T>) {
            if constexpr (OptionalRecord<T>)
                if (!ReadFlag()) return;
            std::apply([this](auto&... fields) { (this->Read(fields), ...); }, T::Fields(value));
        } else if constexpr (std::is_enum_v<T>)
            value = T(Within<std::underlying_type_t<T>>(Signed()));
        else if constexpr (std::same_as<T, bool>)
            value = ReadFlag();
        else if constexpr (std::same_as<T, uint8_t> || std::same_as<T, uint16_t>)
            value = Fixed<T>();
        else if constexpr (std::unsigned_integral<T>)
            value = Within<T>(Unsigned());
        else if constexpr (std::signed_integral<T>)
            value = Within<T>(Signed());
        else if constexpr (std::same_as<T, float>)
            value = F32();
        else if constexpr (std::same_as<T, double>)
            value = F64();
        else if constexpr (std::same_as<T, glm::vec3>)
            value.x = F32(), value.y = F32(), value.z = F32();
        else if constexpr (std::same_as<T, std::vector<uint8_t>>)
            value = Data();
        else if constexpr (std::same_as<T, std::string>)
            value = Text().value_or("");
        else
            value = Text();
    }
    template <class T> T Read() {
        T value{};
        Read(value);
        return value;
    }

    bool Failed() const { return failed; }
    /// Whether every byte was read and no value was missing.
    bool AtEnd() const { return !failed && rest.empty(); }
    size_t Left() const { return rest.size(); }

private:
    void Fail() {
        failed = true;
        rest = {};
    }
    bool ReadFlag() {
        uint8_t flag = U8();
        if (flag > 1) Fail();
        return flag == 1;
    }
    template <class T, class Wide> T Within(Wide wide) {
        if (std::in_range<T>(wide)) return T(wide);
        Fail();
        return {};
    }
    template <std::unsigned_integral T> T Fixed() {
        std::string_view data = Raw(sizeof(T));
        T value = 0;
        for (size_t i = 0; i < data.size(); i++) value = T(value | T(T(uint8_t(data[i])) << 8 * i));
        return value;
    }

    std::string_view rest;
    bool failed = false;
};

} // namespace lumora
