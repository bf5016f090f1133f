#include "skin/types/ElementText.h"

#include "LUMO-Tools/ParseCSS.h"
#include "engine/base/Texts.h"
#include "engine/ui/Graphic.h"
#include "foundation/values/ColourText.h"
#include "skin/elements/SkinElement.h"
#include "skin/reading/SkinFonts.h"

namespace lumora {

static int FontWeightOf(const SkinElement& element) {
    for (const SkinElement* each = &element; each; each = each->parentElement.Get()) {
        if (each != &element && each->skin_type != "text") continue;
        auto styles = CssDeclarationParser::Parse(each->elementDict.GetDictString("cssstyles"));
        const std::string& name =
            styles.try_emplace("font-weight", each->elementDict.GetDictString("fontweight")).first->second;
        if (name != "inherit") return SkinFonts::WeightNamed(name);
    }
    return SkinFonts::WeightNamed("normal");
}

/// In the order top, right, bottom, left.
static glm::ivec4 TextPaddingOf(const ElementProperties& properties) {
    glm::ivec4 sides(0);
    if (properties.GetDictInt("splitpadding") == 1) {
        auto values = Split(properties.GetDictString("paddingsplitvalues"), "|");
        for (size_t i = 0; i < std::min<size_t>(values.size(), 4); i++)
            sides[int(i)] = ReadInteger(values[i]).value_or(0);
        return sides;
    }
    int across = properties.GetDictInt("paddinglr"), along = properties.GetDictInt("paddingtb");
    return across || along ? glm::ivec4(along, across, along, across) : sides + properties.GetDictInt("padding");
}

static std::vector<TextShadow> TextShadowsOf(const SkinElement& element) {
    const SkinElement* owner = &element;
    while (owner && !owner->advanced.css_vr_styles.textShadow) owner = owner->parentElement.Get();
    std::vector<TextShadow> shadows;
    if (owner)
        for (auto& [offset, blur, spread, colour] : *owner->advanced.css_vr_styles.textShadow)
            shadows.push_back({offset, blur, colour});
    return shadows;
}

ElementText::ElementText(const SkinElement& element) {
    constexpr float largestLetters = 2000;
    const ElementProperties& properties = element.elementDict;
    default_text = properties.GetDictString("text");
    if (const std::string& colour = properties.GetDictString("textcolor"); colour != "none")
        textcolor = default_textcolor = GetColorFromString(colour);
    fontsize = SkinFonts::Size(properties.GetSwitch("defaultfont") ? 0 : properties.GetDictFloat("fontsize"));
    fontsize = std::clamp(fontsize, 1.f, largestLetters);
    fontweight = FontWeightOf(element);
    shadows = TextShadowsOf(element);

    if (int code = properties.GetDictInt("textalign"); code >= 0 && code <= 3) textalign = AlignX(code);
    if (int code = properties.GetDictInt("textalignvert"); code >= 0 && code <= 2) textalignvert = AlignY(code);
    wordwrap = properties.GetSwitch("wordwrap");
    autosize = properties.GetSwitch("autosize");
    scrollbar = properties.GetSwitch("scrollbar") && !autosize;
    elide = properties.GetSwitch("elide") && !autosize && !scrollbar;
    textexecute = properties.GetSwitch("textexecute");
    wholeWords = wordwrap && !scrollbar && element.skin_type == "text";

    glm::vec4 padding = glm::vec4(glm::max(TextPaddingOf(properties), 0)) + ownPadding;
    paddingTop = padding[0];
    paddingRight = padding[1];
    paddingBottom = padding[2];
    paddingLeft = padding[3];
}

void ElementText::Dress(Label& label) const {
    TextStyle style;
    SkinFonts::Apply(style, fontweight);
    style.size = fontsize;
    // No tint, which would darken the words that have a colour of their own.
    style.colour = textcolor;
    style.wrap = wordwrap;
    style.wholeWords = wholeWords;
    style.maxLines = elide && !wordwrap ? 1 : 0;
    label.SetStyle(style);
    label.SetAlignment(textalign, textalignvert);
    label.SetShadows(shadows);
}

} // namespace lumora
