/*
 * Collects variables, translations, tables of cloners and pictures from the script of a skin
 * without running it. `Parse` cuts the script into words once; two readers then go over them in
 * turn and write into the same `SkinParserData`. They look for fixed rows of words, such as "el
 * =", and pass over the rest. As the words carry no structure, each reader remembers which element
 * was named last and assigns what it finds by that. `EmbeddedKeyForSkinUrl` works apart from them
 * and derives a key from the address of a file.
 */
#include "LUMO-Tools/SkinParser.h"

#include "LUMO-Tools/ScriptTokens.h"
#include "engine/base/Digests.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"

#include <nlohmann/json.hpp>

#include <unordered_map>

namespace lumora {

namespace {

// Null, lists and objects become an empty text.
std::string ScriptValueAsText(const Json& value) {
    if (value.is_string()) return value.get<std::string>();
    if (value.is_boolean()) return value.get<bool>() ? "true" : "false";
    return value.is_number() ? WriteNumber(value.get<double>()) : std::string();
}

// "Main Menu" becomes "main_menu", the form in which ids serve as keys for pictures.
std::string ScriptNameOf(std::string_view id) { return Replace(Lower(id), " ", "_"); }

/// Reads variables, translations, and the tables of cloners.
class DeclarationReader {
public:
    DeclarationReader(const ScriptTokens& tokens, SkinParserData& data) : tokens(tokens), data(data) {}

    void Read() {
        while (at < tokens.Count()) {
            // At the first words these indices wrap round, and the tokens give an empty word for
            // them.
            bool member = tokens[at - 1] == ".", ofPlayer = member && tokens[at - 2] == "player";
            if (Take({"addVariable", "("})) {
                // The words are consumed either way, but a call on an object other than "player"
                // is ignored.
                if (!member || ofPlayer) ReadVariable();
            } else if (ofPlayer && Take({"addTranslations", "("})) {
                ReadTranslations();
            } else if (!member && Take({"el", "="})) {
                // A new element begins, which is the sign that the one before is complete.
                EndElement();
            } else if (!member && Take({"el", "."})) {
                ReadProperty();
            } else {
                at++;
            }
        }
        // No further "el =" follows the last element, so it is stored here.
        EndElement();
    }

private:
    // Moves on only if all the words match, so the caller can try one row after another from the
    // same place.
    bool Take(std::initializer_list<std::string_view> words) {
        if (!tokens.Follow(at, words)) return false;
        at += words.size();
        return true;
    }

    void ReadVariable() {
        std::vector<Json> arguments;
        do arguments.push_back(tokens.Value(at));
        while (Take({","}));
        // A call without arguments still yields one empty value, and is dropped here as too short.
        if (arguments.size() < 3 || !arguments[1].is_number()) return;
        const Json* ignored = arguments.size() > 3 ? FindMember(arguments[3], "ignoreInState") : nullptr;
        // For example, addVariable('open', 2, false, {ignoreInState: 1}) gives a boolean "open"
        // with the value "false" that is ignored in the state.
        data.Variables.push_back({.name = ScriptValueAsText(arguments[0]),
                                  .type = arguments[1] == 1   ? "number"
                                          : arguments[1] == 2 ? "boolean"
                                                              : "text",
                                  .value = ScriptValueAsText(arguments[2]),
                                  .ignoreInState = ignored && *ignored == 1});
    }

    /// Reads a block of translations. The script holds it as JSON, with or without quotes around it.
    void ReadTranslations() {
        // `Value` moves `at`, but the check for quotes needs the first word. From a quoted block
        // the raw text is taken and just its escaped apostrophes are undone; `Text` would resolve
        // the escapes that belong to the JSON as well.
        size_t first = at;
        Json value = tokens.Value(at);
        if (tokens.IsText(first))
            data.Translations.push_back(Replace(std::string(tokens.RawText(first)), "\\'", "'"));
        else if (value.is_object())
            data.Translations.push_back(WriteJson(value));
    }

    void ReadProperty() {
        // Scripts for headsets keep the same properties under "userData". There a table alone
        // marks a cloner; elsewhere "ggType" has to say so.
        bool forHeadsets = Take({"userData", "."});
        if (Take({"ggId", "="})) {
            id = ScriptValueAsText(tokens.Value(at));
        } else if (Take({"ggType", "="})) {
            isCloner |= tokens.Value(at) == "cloner";
        } else if (Take({"ggTagTable", "="})) {
            ReadRows(tokens.Value(at));
            isCloner |= forHeadsets;
        }
    }

    void ReadRows(const Json& table) {
        rows.clear();
        for (auto& row : table) {
            const Json *tag = FindMember(row, "tag"), *title = FindMember(row, "title"),
                       *description = FindMember(row, "description");
            // A row needs a tag and a title, while a missing description becomes an empty text.
            if (!tag || !title) continue;
            rows.push_back({ScriptValueAsText(*tag), ScriptValueAsText(*title),
                            description ? ScriptValueAsText(*description) : ""});
        }
    }

    void EndElement() {
        // Decided at the end of an element, since its id, type and table may come in any order. A
        // later cloner with the same id replaces the earlier one.
        if (isCloner && !rows.empty()) data.ClonerElements[id] = rows;
        id.clear();
        rows.clear();
        isCloner = false;
    }

    const ScriptTokens& tokens;
    SkinParserData& data;
    size_t at = 0;
    // The id of the element that the script is making.
    std::string id;
    std::vector<SkinParserData::TableRow> rows;
    bool isCloner = false;
};

/// Reads pictures within the script, and the names of nodes' pictures. They belong to the nearest element that the
/// script names.
class ScriptPictureReader {
public:
    ScriptPictureReader(std::string_view script, const ScriptTokens& tokens, SkinParserData& data)
        : script(script), tokens(tokens), data(data) {}

    // The order of the words matters: an anchor has to be noted before the pictures behind it are
    // read, and an id of a headset element settles the patterns that wait in front of it.
    void Read() {
        for (size_t at = 0; at < tokens.Count(); at++) {
            if (tokens.Follow(at, {"me", "."}) && tokens[at + 2].starts_with('_') && tokens[at + 3] == "=")
                ReadAnchor(at);
            else if (tokens.Follow(at, {"el", ".", "userData", ".", "ggId", "="}) && tokens.IsText(at + 6))
                SettlePatterns({tokens.Position(at), ScriptNameOf(tokens.Text(at + 6))});
            else if (tokens[at].starts_with("'data:image/"))
                ReadEmbedded(at);
            else if (tokens.IsText(at) && tokens.Follow(at + 1, {"+", "nodeId", "+"}))
                ReadPattern(at);
        }
        // Patterns still waiting have no element behind them and go to the one before, if there is
        // one.
        SettlePatterns({});
        data.EmbeddedUniquePayloads = int(payloads.size());
    }

    // Pictures for which no element was found, or whose data could not be decoded.
    int skipped = 0;

private:
    struct Anchor {
        size_t position = 0;
        std::string name, state;
    };
    // A pattern that waits for the next id, with the web element that was last named when it was
    // found.
    struct OpenPattern {
        size_t position;
        SkinParserData::NodeImagePattern pattern;
        Anchor before;
    };

    void ReadAnchor(size_t at) {
        std::string_view name = tokens[at + 2].substr(1);
        // "me._name = el;" names an element of a headset script; the leading underscore is not
        // part of the name.
        if (tokens.Follow(at + 4, {"el", ";"})) headsetAnchor = {tokens.Position(at), std::string(name)};
        for (auto [ending, state] :
             {std::pair<std::string_view, const char*>{"__img", ""}, {"__imgo", "__o"}, {"__imga", "__a"}}) {
            if (!name.ends_with(ending)) continue;
            // "door__imgo" gives the name "door" and the state "__o". Patterns look at
            // `pictureAtRest`, which the pictures for other states leave alone.
            webAnchor = {tokens.Position(at), std::string(name.substr(0, name.size() - ending.size())), state};
            if (webAnchor.state.empty()) pictureAtRest = webAnchor;
        }
    }

    void ReadPattern(size_t at) {
        std::string_view prefix = tokens.RawText(at), ending = tokens.RawText(at + 4);
        // 'images/node_' + nodeId + '.jpg' gives the prefix "images/node_" and the ending "jpg".
        // The ending needs at least one letter behind its dot.
        if (prefix.empty() || ending.size() < 2 || ending[0] != '.') return;
        patterns.push_back({tokens.Position(at), {std::string(prefix), std::string(ending.substr(1))}, pictureAtRest});
    }

    /// A script for the web names the element before its pattern, one for headsets behind it.
    void SettlePatterns(const Anchor& behind) {
        // The exchange empties the list, so a pattern is settled once.
        for (auto& [position, pattern, before] : std::exchange(patterns, {})) {
            // The closer element wins, and the one before wins a tie. With names at 100 and 450
            // and a pattern at 400, the distances are 300 and 50, so the pattern goes to the one
            // behind. `try_emplace` keeps the first pattern of each name.
            bool nearer = !behind.name.empty() && behind.position - position < position - before.position;
            const std::string& name = before.name.empty() || nearer ? behind.name : before.name;
            if (!name.empty()) data.NodeImagePatterns.try_emplace(name, pattern);
        }
    }

    /// Leaves `at` on the last of the texts that together make up the picture.
    void ReadEmbedded(size_t& at) {
        size_t first = at;
        std::string address(tokens.RawText(at));
        while (tokens[at + 1] == "+" && tokens.IsText(at + 2)) address += tokens.RawText(at += 2);

        // A web script puts the picture into "hs" first; any other place is tried as a texture for
        // headsets.
        std::string key =
            tokens.Follow(first - 2, {"hs", "="}) ? ResolveDomEmbeddedKey(first, at) : ResolveVrEmbeddedKey(first, at);
        size_t comma = address.find(',');
        std::string head = LowerAscii(address.substr(0, comma));
        bool usable = !key.empty() && comma != address.npos && head.ends_with(";base64");
        auto file = usable ? Decode(address.substr(comma + 1)) : nullptr;
        if (!file) {
            skipped++;
            return;
        }
        // Skips the 5 letters of "data:", so "data:image/png;base64" gives "image/png". The check
        // for ";base64" above ensures that there is a semicolon.
        std::string mime = head.substr(5, head.find(';') - 5);
        (mime == "image/svg+xml" ? data.EmbeddedSvg : data.EmbeddedRaster)[key] = {mime, file};
    }

    // Equal base64 texts are decoded once and share one file. Failed or empty ones are not
    // remembered, so they don't add to the count of unique payloads.
    std::shared_ptr<const std::string> Decode(std::string base64) {
        if (auto known = payloads.find(base64); known != payloads.end()) return known->second;
        auto file = FromBase64(base64);
        if (!file || file->empty()) return nullptr;
        return payloads[std::move(base64)] = std::make_shared<const std::string>(std::move(*file));
    }

    std::string ResolveDomEmbeddedKey(size_t first, size_t last) const {
        constexpr size_t farthest = 512;
        if (webAnchor.name.empty() || tokens.Position(first) - webAnchor.position > farthest) return {};
        if (!webAnchor.state.empty()) return webAnchor.name + webAnchor.state;
        // The anchor is the picture at rest, but the next line may assign "hs" to another state.
        // For "door", ".ggOverSrc" there gives "door__o", ".ggDownSrc" gives "door__a", and
        // anything else gives "door".
        std::string_view behind = script.substr(tokens.Position(last) + tokens[last].size(), farthest);
        behind.remove_prefix(std::min(behind.find('\n'), behind.size()));
        std::string_view nextLine = behind.substr(0, behind.find('\n', 1));
        auto says = [&](std::string_view word) { return nextLine.find(word) != nextLine.npos; };
        return webAnchor.name + (says(".ggOverSrc") ? "__o" : says(".ggDownSrc") ? "__a" : "");
    }

    std::string ResolveVrEmbeddedKey(size_t first, size_t last) const {
        constexpr size_t farthestMaterial = 400, farthestAnchor = 1024;
        // The picture must be the argument in "texture... = loader.load(", whose first word stands
        // six words before it.
        std::string_view texture = tokens[first - 6];
        if (!texture.starts_with("texture") || !tokens.Follow(first - 5, {"=", "loader", ".", "load", "("})) return {};
        // The material that uses the texture comes behind it and carries the id in its name.
        // "Play-Button_materialOver" gives "playbutton__o": the part before "_material" in lower
        // case without hyphens, then the state.
        for (size_t at = last + 1;
             at < tokens.Count() && tokens.Position(at) - tokens.Position(last + 1) < farthestMaterial; at++) {
            if (!tokens[at].starts_with("material") || !tokens.Follow(at + 1, {".", "name", "="})) continue;
            std::string name = tokens.Text(at + 4);
            size_t ending = name.rfind("_material");
            if (ending == name.npos) continue;
            return Replace(ScriptNameOf(name.substr(0, ending)), "-", "") + StateOf({name, tokens[at], texture});
        }
        // Without such a material, the last named headset element counts if it is close enough.
        bool near = !headsetAnchor.name.empty() && tokens.Position(first) - headsetAnchor.position <= farthestAnchor;
        return near ? headsetAnchor.name + StateOf({texture}) : "";
    }

    /// The suffix for an element's state: from the first of these names that ends with a state.
    static const char* StateOf(std::initializer_list<std::string_view> names) {
        for (auto name : names) {
            if (name.ends_with("Over")) return "__o";
            if (name.ends_with("Active")) return "__a";
        }
        return "";
    }

    std::string_view script;
    const ScriptTokens& tokens;
    SkinParserData& data;
    /// The elements that were named last.
    Anchor webAnchor, pictureAtRest, headsetAnchor;
    std::vector<OpenPattern> patterns;
    // Decoded files by their base64 text.
    std::unordered_map<std::string, std::shared_ptr<const std::string>> payloads;
};

} // namespace

SkinParserData SkinParser::Parse(std::string_view jsCode, std::string_view sourceFile) {
    SkinParserData data;
    // The tokens are views into `jsCode`, which therefore has to live until both readers are done.
    ScriptTokens tokens(jsCode);
    DeclarationReader(tokens, data).Read();
    ScriptPictureReader pictures(jsCode, tokens, data);
    pictures.Read();
    Log::Info("[SkinParser Parse] {}: {} variables, {} tables, {} translations, {} pictures ({} skipped)", sourceFile,
              data.Variables.size(), data.ClonerElements.size(), data.Translations.size(),
              data.EmbeddedRaster.size() + data.EmbeddedSvg.size(), pictures.skipped);
    return data;
}

// The file must lie directly in the folder `skinPath`. For "skins/main", the address
// "skins/main/Door__o.png?v=2" gives "door__o".
std::string SkinParser::EmbeddedKeyForSkinUrl(std::string_view skinPath, std::string_view fileUrl) {
    if (skinPath.empty() || !fileUrl.starts_with(skinPath)) return {};
    auto isSlash = [](char letter) { return letter == '/' || letter == '\\'; };
    std::string_view name = fileUrl.substr(skinPath.size());
    // A slash must part folder and name, on either side of the cut. Otherwise "skins/main2/a.png"
    // would pass as a file of "skins/main".
    if (!name.empty() && isSlash(name[0]))
        name.remove_prefix(1);
    else if (!isSlash(skinPath.back()))
        return {};
    // The query goes first, so a slash or dot within it can't count as part of the name.
    name = name.substr(0, name.find('?'));
    if (std::ranges::any_of(name, isSlash)) return {};
    size_t dot = name.rfind('.');
    // A name whose only dot is its first letter has no ending to cut off and is kept whole.
    return Lower(dot == 0 ? name : name.substr(0, dot));
}

} // namespace lumora
