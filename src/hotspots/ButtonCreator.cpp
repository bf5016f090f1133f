#include "hotspots/ButtonCreator.h"

#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Pattern.h"
#include "hotspots/ElementButton.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

/// From a "{" before the word to its own "}"; braces in quotes don't count.
const Pattern& ButtonBlock() {
    static const Pattern block(R"re((?=\{\s*"buttons")(\{(?:[^{}"]++|"(?:[^"\\]|\\.)*+"|(?1))*+\}))re");
    return block;
}

std::vector<QuestionButton> ReadButtons(std::string_view description) {
    auto blocks = ButtonBlock().FindAll(description);
    if (blocks.empty()) return {};
    std::string error;
    auto block = ParseJson(blocks.back()[0], &error);
    const Json* listed = block ? FindMember(*block, "buttons") : nullptr;
    if (!listed) Log::Error("[ButtonCreator Init] The buttons of a description can not be read: {}", error);

    std::vector<QuestionButton> buttons;
    for (const char* key : {"button0", "button1", "button2"}) {
        const Json* values = listed ? FindMember(*listed, key) : nullptr;
        if (!values) continue;
        QuestionButton& button = buttons.emplace_back();
        Fill(*values, "startname", button.startname);
        Fill(*values, "stopname", button.stopname);
        Fill(*values, "type", button.type);
        Fill(*values, "id", button.id);
    }
    return buttons;
}

} // namespace

void ButtonCreator::Init(const std::vector<QuestionButton>& questionButtons) {
    Object& holder = GetObject();
    holder.DestroyChildren();
    holder.SetActive(true);
    for (auto& button : questionButtons)
        if (!button.startname.empty() && (button.type == "playaudio" || button.type == "showimage"))
            ElementButton::Create(fmt::format("Button{}", holder.Children().size()), *Get<Rectangle>(), button);
    holder.SetActive(!holder.Children().empty());
}

void ButtonCreator::Init(std::string_view description) { Init(ReadButtons(description)); }

std::string ButtonCreator::WithoutButtons(std::string description) {
    return ButtonBlock().ReplaceAll(description, [](auto&) { return std::string(); });
}

} // namespace lumora
