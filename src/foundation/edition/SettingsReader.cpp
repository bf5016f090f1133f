/*
 * Turns JSON sources into settings classes while these are being constructed, and collects the
 * mistakes. The shared state is place: the path of the class being made, the source objects that
 * describe it, and the fields asked for so far. Each field notes itself and then takes its value
 * from the levels in order, so later sources overwrite earlier ones. Keys that no field asked for
 * are mistakes. A nested class swaps place for its own and puts the outer one back. Mistakes
 * compares the sources with the classes read until then.
 */
#include "foundation/edition/SettingsReader.h"

#include "engine/base/Texts.h"
#include "foundation/edition/SettingsClass.h"
#include "foundation/values/Misspelt.h"
#include "foundation/values/ScenePaths.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <set>

namespace lumora {

namespace {

/// The line in which the last key of a path stands, each key looked for behind the one before it; 0 when unknown.
int LineOf(std::string_view text, std::string_view path) {
    size_t at = 0;
    for (auto& part : Split(path, ".")) {
        // The index of a list element is cut off: for "Placement.objects[1].at" the keys looked
        // for are "Placement", "objects" and "at".
        std::string key = "\"" + part.substr(0, part.find('[')) + "\"";
        do {
            at = text.find(key, at);
            if (at == text.npos) return 0;
            at += key.size();
        } while (!Trim(text.substr(at)).starts_with(':')); // the key's name was found as a value: go on
    }
    return int(std::count(text.begin(), text.begin() + at, '\n')) + 1;
}

/// The number in a value; none when it does not fit a float.
std::optional<float> NumberIn(const Json& from) {
    std::optional<double> number;
    if (from.is_string()) number = ReadNumber(from.get_ref<const std::string&>());
    if (from.is_number()) number = from.get<double>();
    return number && std::isfinite(float(*number)) ? std::optional(float(*number)) : std::nullopt;
}

/// Reads a list of numbers, which must have exactly as many elements as the vector.
template <class Vector> bool ReadNumbers(const Json& from, Vector& value) {
    // Filled apart from value, so that a bad element leaves value untouched.
    Vector read;
    if (!from.is_array() || from.size() != size_t(read.length())) return false;
    for (int i = 0; i < read.length(); i++) {
        auto number = NumberIn(from[i]);
        if (!number) return false;
        read[i] = *number;
    }
    value = read;
    return true;
}

template <class Vector> std::string ShowNumbers(const Vector& value) {
    std::vector<std::string> numbers;
    for (int i = 0; i < value.length(); i++) numbers.push_back(WriteNumber(value[i]));
    return "[" + Join(numbers, ", ") + "]";
}

// NoteMistake recognises this very text and makes the mistake grave, so report a misplaced secret
// with this constant.
constexpr std::string_view secretElsewhere = "is a secret: it belongs in the file of secrets";

/// The paths of members that stand again further on in the same object, where only the last one counts.
std::vector<std::string> FindRepeated(std::string_view text) {
    struct Level {
        std::string path, member;
        std::set<std::string> members;
    };
    // One level for each open object. In {"A": {"x": 1, "x": 2}} the inner level has the path
    // "A.", the second insertion of "A.x" fails, and "A.x" is reported. Objects in a list have a
    // level each, so they may share keys.
    std::vector<Level> levels;
    std::vector<std::string> repeated;
    auto look = [&](int, Json::parse_event_t event, const Json& name) {
        using enum Json::parse_event_t;
        if (event == object_start) levels.push_back({levels.empty() ? "" : levels.back().member + "."});
        if (event == object_end) levels.pop_back();
        if (event != key) return true;
        Level& level = levels.back();
        level.member = level.path + name.get<std::string>();
        if (!level.members.insert(level.member).second) repeated.push_back(level.member);
        return true;
    };
    // Parsing an empty text would throw, so a source without one is passed over. The parsed result
    // is not needed, only the calls to look.
    if (!text.empty()) (void)Json::parse(text, look);
    return repeated;
}

std::string WhyUnknown(std::string_view name, const std::vector<std::string>& known) {
    std::string_view meant = NameMeantBy(name, {known.begin(), known.end()});
    // A suggestion equal to the name itself would tell the reader nothing, so it is left out.
    return meant.empty() || meant == name ? "is unknown" : fmt::format("is unknown: is {} meant?", meant);
}

} // namespace

std::vector<SettingsReader::Level> SettingsReader::FindClass(const std::string& name) {
    // Noted even if no source has the class, as Mistakes takes its suggestions from these names.
    classes.push_back(name);
    std::vector<Level> levels;
    for (auto& source : sources)
        if (auto found = source.values.find(name); found != source.values.end()) {
            // The level points into sources, which must not change while classes are made.
            if (found->is_object())
                levels.push_back({&source, &*found});
            else
                NoteMistake(source, name, "must be an object with settings");
        }
    return levels;
}

const Json* SettingsReader::FindValue(const Level& level, const char* name, bool secret) {
    auto found = level.object->find(name);
    if (found == level.object->end()) return nullptr;
    // A secret source may hold ordinary fields too; only a secret in an ordinary source is turned
    // down.
    if (level.source->secret || !secret) return &*found;
    NoteMistake(*level.source, name, secretElsewhere);
    return nullptr;
}

void SettingsReader::TakeClass(const std::string& name, const char* meaning, const std::function<void()>& make) {
    NoteField(name.c_str(), "{...}", meaning);
    auto read = [&](std::vector<Level> levels) {
        // The calls in make go through this same reader, so place has to describe the inner class
        // until its unknown fields are noted.
        Place outer = std::exchange(place, {place.path + "." + name, std::move(levels), {}});
        make();
        NoteUnknownFields();
        place = std::move(outer);
    };
    // Without sources the class is still made once, with no levels, so that its fields get into
    // the list.
    if (sources.empty()) read({});
    for (Level level : std::vector(place.levels)) {
        const Json* found = FindValue(level, name.c_str(), false);
        // Each source is read alone, unlike in Read, which layers them: fields that the second
        // source leaves out have their defaults, not the first one's values.
        if (found && found->is_object())
            read({{level.source, found}});
        else if (found)
            NoteMistake(*level.source, name, "must be an object with settings");
    }
}

std::string SettingsReader::TakeSecret(const char* name, const char* meaning) {
    NoteField(name, "secret", meaning);
    std::string value;
    for (const Level& level : place.levels)
        if (const Json* found = FindValue(level, name, true); found && !ReadValue(*found, value))
            NoteMistake(*level.source, name, "must be a text");
    // For logglyToken this is LUMORA_LOGGLYTOKEN. A variable that is set but empty counts as well,
    // and overrides a token from a file.
    const char* fromEnvironment = std::getenv(("LUMORA_" + Upper(name)).c_str());
    return fromEnvironment ? fromEnvironment : value;
}

void SettingsReader::NoteField(const char* name, const std::string& value, const char* meaning) {
    // Noted whether or not a source gives the field; NoteUnknownFields reports each key that is
    // missing here.
    place.fields.push_back(name);
    list += fmt::format("{}.{} = {}: {}\n", place.path, name, value, meaning);
}

void SettingsReader::NoteUnknownFields() {
    for (const Level& level : place.levels)
        for (auto& [name, value] : level.object->items())
            if (std::find(place.fields.begin(), place.fields.end(), name) == place.fields.end())
                NoteMistake(*level.source, name, WhyUnknown(name, place.fields));
}

void SettingsReader::NoteMistake(const SettingsSource& source, std::string_view field, std::string_view problem) {
    // Outside a class, as in FindClass and Mistakes, place has no path, and field is the whole
    // path.
    std::string path = place.path.empty() ? std::string(field) : fmt::format("{}.{}", place.path, field);
    // A class with a misspelt name is told with the one that is meant.
    bool isPrivacy = fmt::format("{} {}", path, problem).find("PrivacySettings") != std::string::npos;
    // Only ever raised: it stays set after Mistakes has handed out the list.
    hasGraveMistake |= source.secret || source.typed || isPrivacy || problem == secretElsewhere;
    int line = LineOf(source.text, path);
    // A line of 0 is left out: "file:12: A.x is unknown" becomes "file: A.x is unknown".
    mistakes.push_back(fmt::format("{}{}: {} {}", source.name, line ? ":" + std::to_string(line) : "", path, problem));
}

std::vector<std::string> SettingsReader::Mistakes() {
    // Whether a name is unknown depends on classes alone; this longer list only serves the
    // suggestions.
    std::vector<std::string> known = classes;
    known.push_back("basedOn"); // stands beside the classes, and is read before them
    for (auto& source : sources) {
        for (auto& path : FindRepeated(source.text))
            NoteMistake(source, path, "stands again further on, and only the last one counts");
        for (auto& [name, value] : source.values.items())
            if (std::find(classes.begin(), classes.end(), name) == classes.end())
                NoteMistake(source, name, WhyUnknown(name, known));
    }
    return std::exchange(mistakes, {});
}

bool SettingsReader::ReadValue(const Json& from, bool& value) {
    // A JSON 1 is dumped as "1" and accepted, 1.0 as "1.0" and refused.
    std::string text = from.is_string() ? LowerAscii(from.get_ref<const std::string&>()) : from.dump();
    if (text != "true" && text != "1" && text != "false" && text != "0") return false;
    value = text == "true" || text == "1";
    return true;
}

bool SettingsReader::ReadValue(const Json& from, int& value) {
    // Dumping turns a JSON 3 into "3", so numbers and texts pass through the same parser.
    auto number = ReadInteger(from.is_string() ? from.get<std::string>() : from.dump());
    if (number) value = *number;
    return number.has_value();
}

bool SettingsReader::ReadValue(const Json& from, float& value) {
    auto number = NumberIn(from);
    if (number) value = *number;
    return number.has_value();
}

bool SettingsReader::ReadValue(const Json& from, std::string& value) {
    if (from.is_string()) value = from.get<std::string>();
    return from.is_string();
}

bool SettingsReader::ReadValue(const Json& from, glm::vec2& value) { return ReadNumbers(from, value); }

bool SettingsReader::ReadValue(const Json& from, glm::vec3& value) { return ReadNumbers(from, value); }

bool SettingsReader::ReadValue(const Json& from, Ref<Object>& value) const {
    // Only the type decides about success: a path that finds nothing is not noted as a mistake
    // here, nor is one read before the scene stands.
    if (from.is_string() && findsObjects) value = GetObjectForEdition(from.get_ref<const std::string&>());
    return from.is_string();
}

bool SettingsReader::ReadValue(const Json& from, Colour& value) {
    if (!from.is_string()) return ReadNumbers(from, value);
    const std::string& text = from.get_ref<const std::string&>();
    // Starts behind the "#". For a text shorter than that the search finds nothing, and the next
    // line refuses it.
    bool isHexadecimal = text.find_first_not_of("0123456789abcdefABCDEF", 1) == text.npos;
    if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9) || !isHexadecimal) return false;
    // These checks keep stoul from throwing. "#FF8000" becomes FF8000FF; shifts by 24, 16, 8 and 0
    // bits give 255, 128, 0 and 255, thus red 1, green about 0.5, blue 0 and full opacity.
    unsigned long channels = std::stoul(text.substr(1) + (text.size() == 7 ? "FF" : ""), nullptr, 16);
    for (int i = 0; i < 4; i++) value[i] = float(channels >> (24 - 8 * i) & 255) / 255;
    return true;
}

// Show writes a value as a file would hold it, since Take offers it as the example in its
// messages.
std::string SettingsReader::Show(bool value) { return value ? "true" : "false"; }
std::string SettingsReader::Show(int value) { return std::to_string(value); }
std::string SettingsReader::Show(float value) { return WriteNumber(value); }
std::string SettingsReader::Show(const std::string& value) { return "\"" + value + "\""; }
std::string SettingsReader::Show(glm::vec2 value) { return ShowNumbers(value); }
std::string SettingsReader::Show(glm::vec3 value) { return ShowNumbers(value); }
/// As people write colours, but for those that are brighter than white.
std::string SettingsReader::Show(const Colour& value) {
    // Two digits reach only from 0 to 1, so a red of 2 is written in the form with four numbers,
    // which ReadValue takes as well.
    if (value != glm::clamp(value, 0.0f, 1.0f)) return ShowNumbers(value);
    glm::ivec4 parts = glm::round(value * 255.0f);
    // Full opacity is left out: opaque red is "#FF0000", while an opacity of 0.2 gives 51 and
    // "#FF000033".
    std::string opacity = parts.a < 255 ? fmt::format("{:02X}", parts.a) : std::string();
    return fmt::format("\"#{:02X}{:02X}{:02X}{}\"", parts.r, parts.g, parts.b, opacity);
}

} // namespace lumora
