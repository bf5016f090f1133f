#pragma once

#include "engine/base/Json.h"

#include <nlohmann/json.hpp>

#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// Lists of records as one text: {"Items":[...]}. `to_json` and `from_json` tell how a record is written.
struct JsonHelper {
    template <class T> static std::string ToJson(const std::vector<T>& items, bool prettyPrint = false) {
        return WriteJson(Json{{"Items", items}}, prettyPrint);
    }
    /// Empty when the text is no such list.
    template <class T> static std::vector<T> FromJson(std::string_view text) {
        auto json = ParseJson(text);
        try {
            return json ? json->at("Items").get<std::vector<T>>() : std::vector<T>();
        } catch (const Json::exception&) {
            return {};
        }
    }
};

} // namespace lumora
