#pragma once

#include "engine/base/Failure.h"
#include "engine/models/ModelData.h"

namespace lumora {

/// An end of the line between the player and the program that reads models. The player sends the file's name and its
/// bytes. The reader answers with a ReaderSays and the data that belong to it, and is sent every further file that it
/// needs.
class ReaderWire {
public:
    /// A failure's kind and detail follow its word.
    enum class ReaderSays : uint8_t { NeedsFile, Failure, Model };

    virtual ~ReaderWire() = default;

    template <class... T> void Send(const T&... values) { (Carry<true>(const_cast<T&>(values)), ...); }
    template <class T> T Receive() {
        T value{};
        Carry<false>(value);
        return value;
    }

protected:
    /// Carry the whole data, or throw.
    virtual void Write(const char* bytes, size_t count) = 0;
    virtual void Read(char* bytes, size_t count) = 0;

private:
    static constexpr uint64_t mostBytes = 1 << 30;

    template <bool out, class T> void Carry(T& value) {
        if constexpr (std::is_trivially_copyable_v<T>)
            CarryBytes<out>(&value, sizeof value);
        else if constexpr (std::is_same_v<T, ModelData>)
            CarryEach<out>(value.parts, value.looks, value.pictures);
        else if constexpr (std::is_same_v<T, ModelData::Part>)
            CarryEach<out>(value.look, value.vertices, value.indices, value.hull);
        else if constexpr (std::is_same_v<T, ModelData::Picture>)
            CarryEach<out>(value.name, value.file);
        else
            CarryList<out>(value);
    }
    template <bool out, class... T> void CarryEach(T&... values) { (Carry<out>(values), ...); }

    template <bool out, class List> void CarryList(List& list) {
        using Item = typename List::value_type;
        uint64_t count = list.size();
        Carry<out>(count);
        if constexpr (!out) {
            if (count > (mostBytes - received) / sizeof(Item)) throw Failed(Failure::Kind::TooLarge);
            received += count * sizeof(Item);
            list.resize(count);
        }
        if constexpr (std::is_trivially_copyable_v<Item>)
            CarryBytes<out>(list.data(), count * sizeof(Item));
        else
            for (Item& item : list) Carry<out>(item);
    }

    template <bool out> void CarryBytes(void* bytes, size_t count) {
        out ? Write(static_cast<char*>(bytes), count) : Read(static_cast<char*>(bytes), count);
    }

    uint64_t received = 0;
};

} // namespace lumora
