#include "skin/logic/SkinElementLogic.h"

#include "engine/base/Texts.h"

#include <algorithm>

namespace lumora {

namespace {

std::vector<Ref<SkinElementLogic>> dirtyLogicElements, PollingElements;

} // namespace

void MarkLogicDirty(SkinElement& element) {
    if (element.elementLogic && !std::exchange(element.elementLogic->dirty, true))
        dirtyLogicElements.push_back(element.elementLogic);
}

void SkinElementLogic::Add(SkinElement& element, ElementLogicBlock block) {
    if (!element.elementLogic) element.elementLogic = element.GetObject().Add<SkinElementLogic>();
    element.elementLogic->element = element;
    element.elementLogic->logicBlocks.push_back(std::move(block));
}

void SkinElementLogic::InitLogic() {
    if (std::exchange(logicInitialized, true)) return;
    ConditionInputs inputs;
    for (auto& block : logicBlocks) block.AddInputs(inputs);
    inputs.Watch(*this, [this] { CheckLogicBlocks(); });
    if (inputs.needsPolling) PollingElements.emplace_back(this);
    CheckLogicBlocks();
}

void SkinElementLogic::CheckLogicBlocks() {
    if (!logicInitialized) return;
    for (auto& block : logicBlocks)
        if (element) block.Check(*element);
}

void SkinElementLogic::Follow(const std::set<std::string>& variables) {
    if (!logicInitialized) return;
    for (auto& block : logicBlocks) {
        ConditionInputs inputs;
        block.AddInputs(inputs);
        auto isOne = [&](auto& event) { return event.first == "variable" && variables.contains(Lower(event.second)); };
        if (element && std::ranges::any_of(inputs.events, isOne)) block.Check(*element, true);
    }
}

void SkinElementLogic::CheckDirtyAndPolled() {
    for (auto& logic : std::exchange(dirtyLogicElements, {})) {
        if (!logic) continue;
        logic->dirty = false;
        logic->CheckLogicBlocks();
    }
    std::erase(PollingElements, nullptr);
    for (auto& logic : std::vector(PollingElements))
        if (logic) logic->CheckLogicBlocks();
}

void SkinElementLogic::Reset() {
    dirtyLogicElements.clear();
    PollingElements.clear();
}

} // namespace lumora
