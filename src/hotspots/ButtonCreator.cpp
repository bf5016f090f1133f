/*
 * Builds the extra buttons of a description or question. A description goes through its
 * translation, the search for blocks in braces and the JSON reader to a list of buttons, which the
 * other `Init` filters and turns into objects. Mistakes in the list are reported to the tour's
 * author while reading, and buttons that can't work are dropped only afterwards.
 */
#include "hotspots/ButtonCreator.h"

#include "LUMO-Tools/TextSpans.h"
#include "content/TellAuthor.h"
#include "engine/base/Json.h"
#include "engine/base/Texts.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/values/JsonPiece.h"
#include "hotspots/opened/ElementButton.h"
#include "scripts/ElementControl.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

std::vector<std::string> ButtonBlocks(std::string_view description) {
    auto blocks = GetTextInBalancedChars(description);
    // Skips the opening brace and blanks, so other text in braces stays out: `{ "buttons": ...}`
    // is kept, `{node1}` is not.
    std::erase_if(blocks, [](std::string_view block) { return !Trim(block.substr(1)).starts_with("\"buttons\""); });
    return blocks;
}

bool IsButtonType(std::string_view type) { return type == "playaudio" || type == "showimage"; }

/// `owner` is the hotspot whose description it is, for its author.
std::vector<QuestionButton> ReadButtons(std::string_view description, const std::string& owner) {
    auto blocks = ButtonBlocks(description);
    if (blocks.empty()) return {};
    std::string error;
    // With several lists in one text, the last one counts. JSON allows no raw line breaks inside
    // strings, so they are replaced before parsing.
    auto block = ParseJsonPiece(ReplaceNewlinesInQuotes(blocks.back()), &error);
    const Json* listed = block ? FindMember(*block, "buttons") : nullptr;
    if (!listed) TellAuthor("list of buttons in the text", owner, {}, error);

    std::vector<QuestionButton> buttons;
    // Gaps are allowed: button0 and button2 alone give two buttons.
    for (const char* key : {"button0", "button1", "button2"}) {
        const Json* values = listed ? FindMember(*listed, key) : nullptr;
        if (!values) continue;
        QuestionButton& button = buttons.emplace_back();
        Fill(*values, "startname", button.startname);
        Fill(*values, "stopname", button.stopname);
        Fill(*values, "type", button.type);
        Fill(*values, "id", button.id);
        if (button.startname.empty() || !IsButtonType(button.type))
            TellAuthor("button", owner + "|" + key, {},
                       "it needs a \"startname\", and the \"type\" playaudio or showimage");
    }
    // A list that could not be read has been reported above, so this is only for one that was read
    // but has none of the three keys.
    if (listed && buttons.empty())
        TellAuthor("list of buttons in the text", owner, {}, "they are named button0, button1 and button2");
    return buttons;
}

} // namespace

void ButtonCreator::Init(const std::vector<QuestionButton>& questionButtons) {
    auto wanted = questionButtons;
    std::erase_if(wanted, [](auto& button) { return button.startname.empty() || !IsButtonType(button.type); });
    Object& holder = GetObject();
    auto made = holder.GetAllBelow<ElementButton>(true);
    // `Rename` has to accept each button in turn for the old ones to stay. Lists of different
    // length are unequal before any is renamed; if one refuses midway, all are made anew,
    // including those already renamed.
    if (std::ranges::equal(made, wanted, [](auto* button, auto& now) { return button->Rename(now); }))
        return holder.SetActive(!made.empty());
    holder.DestroyChildren();
    holder.SetActive(true);
    for (auto& button : wanted)
        ElementButton::Create(fmt::format("Button{}", holder.Children().size()), *Get<Rectangle>(), button);
}

void ButtonCreator::Init(const std::string& description) {
    auto* hotspot = GetObject().GetAbove<ElementControl>(true);
    std::string translated = ProjectTranslation::GetTranslation(description);
    // A translation that lost the list falls back to the whole original description, so its
    // buttons then keep their untranslated labels.
    Init(ReadButtons(ButtonBlocks(translated).empty() ? description : translated,
                     hotspot ? hotspot->Name() : std::string()));
}

std::string ButtonCreator::WithoutButtons(std::string description) {
    // Removes every such list, also those that `ReadButtons` passes over. The blocks are copies,
    // so the description can be replaced while they are gone through.
    for (auto& block : ButtonBlocks(description)) description = Replace(std::move(description), block, "");
    return description;
}

} // namespace lumora
