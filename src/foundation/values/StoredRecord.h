#pragma once

#include "engine/base/Json.h"
#include "foundation/values/TimeTexts.h"

#include <nlohmann/json.hpp>

#include <algorithm>

namespace lumora {

/// Records on the disk, as JSON. A function beside the record lists its members once, for both writing and reading:
///
///     static void VisitMembers(Attempt& attempt, auto visit) { visit("correct", attempt.correct); }
///
/// A member that a file lacks keeps its default, so a record can get new members: older files are still read.
struct StoredRecord {
    template <class T> static Json Write(T record) { return WriteMember(record); }
    /// Throws a Json::exception when a member has another type.
    template <class T> static T Read(const Json& json, T record = {}) {
        ReadMember(json, record);
        return record;
    }

private:
    /// Values that the JSON library knows.
    template <class T> static constexpr bool isPlain =
        std::is_arithmetic_v<T> || std::is_same_v<T, std::string> || std::is_same_v<T, Json> || requires {
        typename T::mapped_type;
    };

    template <class T> static Json WriteMember(T& value) {
        Json json;
        if constexpr (isPlain<T>) {
            json = value;
        } else if constexpr (std::is_same_v<T, WallTime>) {
            json = WriteIsoTime(value);
        } else if constexpr (requires { value.emplace_back(); }) {
            json = Json::array();
            for (auto& entry : value) json.push_back(WriteMember(entry));
        } else if constexpr (requires { value.Find(""); }) {
            json = Json::object();
            for (auto& [key, entry] : value) json[key] = WriteMember(entry);
        } else {
            VisitMembers(value, [&json](const char* name, auto& member) { json[name] = WriteMember(member); });
        }
        return json;
    }

    template <class T> static void ReadMember(const Json& json, T& value) {
        if (json.is_null()) return;
        if constexpr (std::is_integral_v<T> && !std::is_same_v<T, bool>) {
            constexpr double most = sizeof(T) < 8 ? 1e9 : 9e15;
            value = T(std::clamp(json.get<double>(), -most, most));
        } else if constexpr (isPlain<T>) {
            json.get_to(value);
        } else if constexpr (std::is_same_v<T, WallTime>) {
            value = ReadIsoTime(json.get<std::string>()).value_or(WallTime());
        } else if constexpr (requires { value.emplace_back(); }) {
            for (auto& entry : json) ReadMember(entry, value.emplace_back());
        } else if constexpr (requires { value.Find(""); }) {
            for (auto& [key, entry] : json.items()) ReadMember(entry, value[key]);
        } else {
            VisitMembers(value, [&json](const char* name, auto& member) {
                if (const Json* found = FindMember(json, name)) ReadMember(*found, member);
            });
        }
    }
};

} // namespace lumora
