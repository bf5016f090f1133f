#include "media/models/ModelOptions.h"

#include "LUMO-Tools/TextSpans.h"
#include "engine/base/Json.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/values/ColourText.h"
#include "foundation/values/JsonPiece.h"
#include "foundation/values/Misspelt.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

/// Fills the fields that an object names. Numbers and truth values may stand in quotes, and truth values may be
/// numbers.
struct OptionReader {
    const Json& object;
    mutable std::vector<std::string_view> names = {"color32", "usegravity"};

    const OptionReader& operator()(const char* name, auto& field) const {
        names.push_back(name);
        const Json* value = FindMember(object, name);
        if (value && !Read(value->is_string() ? value->get<std::string>() : WriteJson(*value), field))
            throw std::runtime_error(fmt::format("\"{}\" can not be {}", name, CutUtf16(WriteJson(*value), 40)));
        return *this;
    }
    static bool Read(const std::string& text, std::string& field) { return field = text, true; }
    static bool Read(const std::string& text, float& field) {
        constexpr double largest = 1e6;
        auto number = ReadNumber(text);
        field = float(std::clamp(number.value_or(0), -largest, largest));
        return number && std::isfinite(*number);
    }
    static bool Read(const std::string& text, bool& field) {
        field = EqualsIgnoringCase(text, "true") || ReadNumber(text).value_or(0) != 0;
        return field || EqualsIgnoringCase(text, "false") || ReadNumber(text);
    }
};

void AddUnknown(ModelOptions& to, const std::string& unknown) {
    to.unknown += (to.unknown.empty() || unknown.empty() ? "" : ", ") + unknown;
}

/// Returns the names of all options.
std::vector<std::string_view> FillOptions(ModelOptions& to, const Json& object) {
    OptionReader read{object};
    read("distance", to.distance)("worldValues", to.worldValues);
    read("offsetX", to.offsetX)("offsetY", to.offsetY)("offsetZ", to.offsetZ);
    read("angleX", to.angleX)("angleY", to.angleY)("angleZ", to.angleZ);
    read("spinX", to.spinX)("spinY", to.spinY)("spinZ", to.spinZ);
    read("scale", to.scale)("grabscale", to.grabscale)("grabbable", to.grabbable);
    read("brightness", to.brightness)("color", to.color);
    read("resettimer", to.resettimer)("resetdistance", to.resetdistance);
    read("isstatic", to.isstatic)("collide", to.collide)("gravity", to.gravity)("initialgravity", to.initialgravity);
    read("weight", to.weight)("floor", to.floor);
    AddUnknown(to, UnknownMembers(object, read.names));
    if (const Json* channels = FindMember(object, "color32")) {
        glm::vec4 bytes = to.color32 * 255.f;
        OptionReader{*channels}("r", bytes.r)("g", bytes.g)("b", bytes.b)("a", bytes.a);
        to.color32 = glm::clamp(bytes / 255.f, 0.f, 1.f);
    }
    return read.names;
}

/// What begins like options that nobody reads, with the reason; empty when the braces belong to a text.
std::string UnreadOptions(std::string_view block) {
    static const Pattern beginning(R"(^\{\s*(["'“”„‘’]?(\w+)["'“”„‘’]?)\s*:)");
    static const auto names = [] {
        ModelOptions scratch;
        return FillOptions(scratch, Json::object());
    }();
    auto match = beginning.Find(block);
    if (!match) return {};
    if (!NameMeantBy((*match)[2], {"modeloptions"}).empty())
        return fmt::format("{} (is \"modeloptions\" meant?)", (*match)[1]);
    bool isOption = std::ranges::any_of(names, [&](auto name) { return EqualsIgnoringCase(name, (*match)[2]); });
    return isOption ? fmt::format("{} (\"modeloptions\" is missing around it)", (*match)[1]) : "";
}

} // namespace

ModelOptions ModelOptions::Parse(std::string_view description) {
    ModelOptions options;
    for (std::string_view block : GetTextInBalancedChars(description)) {
        std::string_view inside = Trim(block.substr(1, block.size() - 2));
        if (!StartsWithIgnoringCase(inside, "\"modeloptions\"")) {
            AddUnknown(options, UnreadOptions(block));
            continue;
        }
        auto values = GetTextInBalancedChars(inside);
        std::string error = "\"modeloptions\" must be an object";
        auto object = values.empty() ? std::nullopt : ParseJsonPiece(values.front(), &error);
        if (!object) throw std::runtime_error(error);
        FillOptions(options, *object);
    }
    if (options.color != "white") options.color32 = GetColorFromString(options.color);
    return options;
}

} // namespace lumora
