#include "skin/elements/CssVRStyles.h"

#include "LUMO-Tools/ParseCSS.h"
#include "engine/base/Pattern.h"
#include "engine/base/Texts.h"
#include "foundation/values/ColourText.h"

namespace lumora {

namespace {

/// Reads a number, and ignores any unit behind it.
std::optional<float> StyleNumber(std::string_view written) {
    std::string text = Replace(std::string(Trim(written)), ",", ".");
    while (!text.empty() && std::isalpha(static_cast<unsigned char>(text.back()))) text.pop_back();
    auto number = ReadNumber(Trim(text));
    if (!number || !std::isfinite(*number)) return {};
    return float(std::clamp(*number, -1e4, 1e4));
}

std::vector<float> StyleNumbers(std::string_view text) {
    std::vector<float> numbers;
    for (auto& part : Split(text, ",")) {
        auto number = StyleNumber(part);
        if (!number) return {};
        numbers.push_back(*number);
    }
    return numbers;
}

/// "2px 4px 6px black, 0 1px red"; as many of them as anybody needs.
std::vector<ElementBoxShadow> ParseShadows(const std::string& text) {
    constexpr size_t most = 4;
    static const Pattern one(R"((?:[^,()]|\([^)]*\))+)"), part(R"([\w#.+-]+(?:\([^)]*\))?)");
    std::vector<ElementBoxShadow> shadows;
    for (auto& written : one.FindAll(text)) {
        ElementBoxShadow shadow;
        std::vector<float> lengths;
        for (auto& match : part.FindAll(written[0])) {
            if (auto length = StyleNumber(match[0]))
                lengths.push_back(*length);
            else if (match[0] != "inset")
                shadow.color = GetColorFromString(match[0]);
        }
        if (lengths.size() < 2 || shadows.size() == most) break;
        lengths.resize(4);
        shadow.offset = {lengths[0], lengths[1]};
        shadow.blur = std::max(lengths[2], 0.0f);
        shadow.spread = std::max(lengths[3], 0.0f);
        shadows.push_back(shadow);
    }
    return shadows;
}

float ParseBlurValue(std::string_view text) {
    size_t start = text.find("blur("), end = text.find(')', start);
    return end == text.npos ? 0 : StyleNumber(text.substr(start + 5, end - start - 5)).value_or(0);
}

class StyleDeclarations {
public:
    StyleDeclarations(std::string_view css, std::vector<std::string>* mistakes)
        : values(CssDeclarationParser::Parse(css, mistakes)), mistakes(mistakes) {}

    /// Notes a declaration that is there but could not be used.
    void Check(std::string_view name, bool used) const {
        if (std::string word = Word(name); mistakes && !used && !word.empty() && word != "none")
            mistakes->push_back(std::string(name) + ": " + word);
    }

    /// Notes the styles of our own that nothing has asked for. Others may be for browsers.
    void CheckNames() const {
        for (auto& [name, value] : values)
            if (mistakes && name.starts_with("vr-") && !std::ranges::count(asked, name))
                mistakes->push_back(name + ": " + value);
    }

    std::string Word(std::string_view name, std::string fallback = {}) const {
        if (name.starts_with("vr-")) asked.push_back(name);
        auto found = values.find(name);
        return found == values.end() || found->second.empty() ? fallback : LowerAscii(found->second);
    }
    float Number(std::string_view name, float fallback = 0) const { return StyleNumber(Word(name)).value_or(fallback); }
    bool Switch(std::string_view name, bool fallback) const {
        std::string word = Word(name);
        if (word == "true" || word == "1" || word == "yes" || word == "on") return true;
        return fallback && word != "false" && word != "0" && word != "no" && word != "off";
    }
    glm::vec4 Sides(const std::string& name) const {
        auto parts = Split(Word(name), " ");
        std::erase(parts, "");
        glm::vec4 sides(0);
        // A side that is left out is like the one across, or like the first.
        for (int side = 0; side < 4 && parts.size() <= 4; side++)
            sides[side] = size_t(side) < parts.size() ? StyleNumber(parts[size_t(side)]).value_or(0) : sides[side == 3];
        return {Number(name + "-top", sides[0]), Number(name + "-right", sides[1]), Number(name + "-bottom", sides[2]),
                Number(name + "-left", sides[3])};
    }

private:
    std::map<std::string, std::string, std::less<>> values;
    std::vector<std::string>* mistakes;
    mutable std::vector<std::string_view> asked;
};

} // namespace

std::optional<glm::vec2> CssVRStyles::ParseCanvasSize(std::string_view text) {
    auto size = StyleNumbers(text);
    if (size.size() != 2 || size[0] <= 0 || size[1] <= 0) return {};
    return glm::vec2(size[0], size[1]);
}

CssVRStyles CssVRStyles::ParseLUMOStyles(std::string_view styleSheet) {
    std::string bare;
    for (size_t at = 0; at < styleSheet.size();) {
        size_t comment = std::min(styleSheet.find("/*", at), styleSheet.size());
        bare += styleSheet.substr(at, comment - at);
        at = std::min(styleSheet.find("*/", comment + 2), styleSheet.size()) + 2;
    }
    size_t open = bare.find('{', bare.find(".lumo")), close = bare.find('}', open);
    return close == bare.npos ? CssVRStyles() : CssVRStyles(bare.substr(open + 1, close - open - 1));
}

CssVRStyles::CssVRStyles(std::string_view css, std::vector<std::string>* mistakes) {
    if (css.empty()) return;
    StyleDeclarations style(css, mistakes);
    canvasMode = style.Word("vr-canvas-mode", style.Word("vr-mode", canvasMode));
    distance = originalDistance = std::max(style.Number("vr-distance"), 0.0f);
    style.Check("vr-anchor", false); // obsolete
    auto angles = StyleNumbers(style.Word("vr-rotation"));
    if (angles.size() == 3) rotation = {angles[0], angles[1], angles[2]};
    style.Check("vr-rotation", angles.size() == 3);
    pan = style.Number("vr-pan");
    tilt = style.Number("vr-tilt");
    panMode = style.Word("vr-pan-mode");
    tiltMode = style.Word("vr-tilt-mode");
    toolTip = style.Switch("vr-tooltip", toolTip);
    freezeWhenHovered = style.Switch("vr-freeze-hovered", freezeWhenHovered);
    showInMagnifier = style.Switch("vr-magnify", showInMagnifier);
    canvasScaleWeight = std::clamp(style.Number("vr-canvas-scale-weight", canvasScaleWeight), 0.0f, 1.0f);
    for (const char* name : {"vr-canvas-scale-ref", "vr-canvas-size"}) {
        auto size = ParseCanvasSize(style.Word(name));
        if (size) canvasScaleReference = size;
        style.Check(name, size.has_value());
    }

    keyboardMode = style.Word("vr-keyboard", keyboardMode);
    cloneColumnAlign = style.Word("vr-clone-column-align", cloneColumnAlign);
    webEager = style.Switch("vr-web-preload", webEager);
    webRetain = style.Switch("vr-web-retain", webRetain);
    style.CheckNames();

    backdropBlur = ParseBlurValue(style.Word("backdrop-filter", style.Word("-webkit-backdrop-filter")));
    if (auto shadows = ParseShadows(style.Word("box-shadow")); !shadows.empty()) boxShadow = shadows.front();
    style.Check("box-shadow", boxShadow.has_value());
    if (std::string shadows = style.Word("text-shadow", "inherit"); shadows != "inherit") {
        textShadow = ParseShadows(shadows);
        style.Check("text-shadow", !textShadow->empty());
    }
    isFlex = style.Word("display") == "flex";
    flexDirection = style.Word("flex-direction", flexDirection);
    flexGap = style.Number("gap");
    fitContentWidth = style.Word("width") == "fit-content";
    fitContentHeight = style.Word("height") == "fit-content";
    margin = style.Sides("margin");
    padding = style.Sides("padding");
}

} // namespace lumora
