#include "scripts/ScriptReader.h"

#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"

#include <algorithm>
#include <cstdint>

namespace lumora {

namespace {

/// Signs of the language that are letters of a text, and what stands for them while a script is cut: characters that
/// neither a keyboard nor an XML file can give.
constexpr std::string_view signs = "',;", letters = "\x04\x05\x06";

std::string Exchange(std::string_view text, std::string_view from, std::string_view to) {
    std::string changed(text);
    for (char& letter : changed)
        if (size_t at = from.find(letter); at != from.npos) letter = to[at];
    return changed;
}

/// Hides the apostrophes within words. Where two follow each other, what stands between them belongs to the same text:
/// "It's late, isn't it?" needs no quotes around it. A placeholder is a word, and so is a sealed text.
std::string WithoutApostrophes(std::string_view script) {
    if (script.find('\'') == script.npos) return std::string(script);
    static const Pattern withinWords(R"((?<=[\w\pM)\x03])'(?=[\w$\x02])(?:[^'()\n]*+(?<=[\w\pM])'(?=\w))?)");
    return withinWords.ReplaceAll(script, [](auto& match) { return Exchange(match[0], signs, letters); });
}

/// Where a comment begins in a line; npos for none.
size_t FindComment(std::string_view line) {
    for (size_t at = 0; at + 1 < line.size(); at++) {
        char letter = line[at], before = at > 0 ? line[at - 1] : ' ';
        bool quote = (letter == '"' || letter == '\'') && !std::isalnum(static_cast<unsigned char>(before));
        if (quote && line.find(letter, at + 1) != line.npos)
            at = line.find(letter, at + 1);
        else if (letter == '/' && line[at + 1] == '/' && before != ':')
            return at;
    }
    return line.npos;
}

/// The script without comments and without spaces around its lines.
std::string Clean(std::string_view script) {
    std::vector<std::string> lines = Split(script, "\n");
    for (auto& line : lines) line = Trim(std::string_view(line).substr(0, FindComment(line)));
    return Join(lines, "\n");
}

/// Cuts the text at each separator behind which, up to the end of some line, single quotes and parentheses come in
/// pairs. Looks at every letter once, from the end on, so that no script takes long.
std::vector<std::string> SplitOutside(std::string_view text, char separator) {
    std::vector<std::string> pieces;
    size_t end = text.size();
    // Whether the rest of the text, read from here on, can reach a line's end with all quotes and parentheses closed:
    // when it starts outside or inside of quotes, and (one bit for each depth) within so many parentheses.
    bool outsideQuotes = true, insideQuotes = false;
    uint64_t depths = 1;
    for (size_t at = text.size(); at-- > 0;) {
        char letter = text[at];
        if (letter == separator && outsideQuotes && (depths & 1)) {
            pieces.emplace_back(text.substr(at + 1, end - at - 1));
            end = at;
        }
        if (letter == '\'') std::swap(outsideQuotes, insideQuotes);
        if (letter == '(') depths >>= 1;
        if (letter == ')') depths <<= 1;
        if (letter == '\n') {
            outsideQuotes = true;
            depths |= 1;
        }
    }
    pieces.emplace_back(text.substr(0, end));
    std::ranges::reverse(pieces);
    return pieces;
}

/// The text between the first "(" and the last ")" of a line.
std::string_view ParameterText(std::string_view command) {
    while (!command.empty()) {
        std::string_view line = command.substr(0, command.find('\n'));
        size_t open = line.find('('), close = line.rfind(')');
        if (open != line.npos && close != line.npos && close > open + 1) return line.substr(open + 1, close - open - 1);
        command.remove_prefix(std::min(line.size() + 1, command.size()));
    }
    return {};
}

bool IsWhole(std::string_view command) {
    // A single quote quotes what stands before it, which may be more commands.
    if (std::ranges::count(command, '\'') % 2 != 0) return command.find(");") == command.npos;
    int depth = 0;
    bool quoted = false;
    for (size_t at = 0; at < command.size(); at++) {
        if (command[at] == '\'') quoted = !quoted;
        if (quoted) continue;
        if (command[at] == '(') depth++;
        if (command[at] == ')' && --depth == 0) return Trim(command.substr(at + 1)).empty();
    }
    return depth == 0;
}

} // namespace

std::vector<ScriptCommand> ReadScript(std::string_view script) {
    std::string text(script);
    static constexpr std::pair<std::string_view, std::string_view> shorthands[] = {
        {"cmd:menu", "lumo.menu();"},
        {"cmd:restart", "lumo.restartTour();"},
        {"cmd:exit", "lumo.exit();"},
        {"cmd:gallery", "lumo.exit();"}};
    for (auto [word, command] : shorthands) text = Replace(std::move(text), word, command);
    std::vector<ScriptCommand> commands;
    for (auto& piece : SplitOutside(Clean(WithoutApostrophes(text)), ';')) {
        std::string_view command = Trim(piece);
        if (command.empty()) continue;
        std::string_view parameters = ParameterText(command);
        ScriptCommand& read = commands.emplace_back();
        read.name = LowerAscii(Exchange(Trim(command.substr(0, command.find('('))), letters, signs));
        if (!parameters.empty()) read.parameters = SplitOutside(parameters, ',');
        for (auto& parameter : read.parameters) parameter = Exchange(parameter, letters, signs);
        read.isWhole = IsWhole(command);
    }
    return commands;
}

bool HasOpenQuote(std::string_view script) { return std::ranges::count(WithoutApostrophes(script), '\'') % 2 != 0; }

} // namespace lumora
