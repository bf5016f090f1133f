#include "learning/quiz/skin/ButtonHandler.h"

#include "scripts/VRScript.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/SkinElementActions.h"
#include "skin/types/SkinElementCloner.h"

#include <fmt/format.h>

namespace lumora {

namespace {

ElementControl* ElementOfButton(const QuestionButton& button) {
    auto found = VRScript::GetElements(button.id, nullptr, false);
    return found.empty() ? nullptr : found.front();
}

bool IsSoundButton(const QuestionButton& button) { return button.type == "playaudio"; }

bool IsButtonOn(const QuestionButton& button) {
    const ElementControl* element = ElementOfButton(button);
    return element && (IsSoundButton(button) ? element->Media().playing : !element->Hidden());
}

void AddButtonClick(const SkinElementClone& clone, std::string_view command) {
    for (Object* part : clone.GetObject().Children()) {
        auto* element = part->Get<SkinElement>();
        if (!element) continue;
        SkinElementActions::Add(
            *element,
            {.source = "click", .type = "gotourl", .actionvalue = fmt::format("vrscript:{}('$(ctag)')", command)});
        element->elementActions->InitActions();
    }
}

} // namespace

void ButtonHandler::Populate(const std::vector<QuestionButton>& questionButtons) {
    buttons = questionButtons;
    std::erase_if(buttons, [](auto& button) { return button.id.empty(); });
    Fill();
}

void ButtonHandler::Fill() {
    auto& cloner = *Get<SkinElementCloner>();
    std::vector<CloneItem> rows;
    shownOn.clear();
    for (auto& button : buttons) {
        shownOn.push_back(IsButtonOn(button));
        rows.push_back(
            {button.id, shownOn.back() && !button.stopname.empty() ? button.stopname : button.startname, {}});
    }
    cloner.SetTable(std::move(rows));
    for (auto& clone : cloner.Clones()) {
        auto button = std::ranges::find(buttons, clone->tag, &QuestionButton::id);
        if (button == buttons.end()) continue;
        if (IsSoundButton(*button)) AddButtonClick(*clone, IsButtonOn(*button) ? "stop" : "play");
        if (button->type == "showimage") AddButtonClick(*clone, "toggleshow");
    }
}

void ButtonHandler::Update() {
    if (!buttons.empty() && !std::ranges::equal(shownOn, buttons, {}, {}, IsButtonOn)) Fill();
}

void ButtonHandler::Cleanup() {
    for (auto& button : std::exchange(buttons, {}))
        if (ElementControl* sound = IsSoundButton(button) ? ElementOfButton(button) : nullptr) sound->Stop();
}

} // namespace lumora
