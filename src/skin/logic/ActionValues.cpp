#include "skin/logic/ActionValues.h"

#include "engine/base/Texts.h"

#include <cmath>

namespace lumora {

float NumberOr(std::string_view text, float fallback) {
    auto number = ReadNumber(text);
    return number && std::abs(*number) < 1e30 ? float(*number) : fallback;
}

std::vector<std::string> SplitParts(std::string_view text) {
    std::vector<std::string> parts(1);
    int open = 0;
    for (char letter : text) {
        open += (letter == '(') - (letter == ')');
        if (letter == '/' && open <= 0)
            parts.emplace_back();
        else
            parts.back() += letter;
    }
    for (auto& part : parts) part = std::string(Trim(part));
    return parts;
}

Transition ReadTransition(const pugi::xml_node& node, const std::string& prefix) {
    auto child = [&](const char* name) { return std::string_view(node.child_value((prefix + name).c_str())); };
    // The authoring tool writes nonsense when no time was set: -1, or many hours.
    auto milliseconds = [&](const char* name) {
        float value = NumberOr(child(name), 0);
        return value > 0 && value <= 600'000 ? value : 0;
    };
    Transition transition{milliseconds("time"), milliseconds("delay"),
                          SkinElement::GetEaseType(child("timingfunction"))};
    if (child("timingfunction") == "step") transition.delay += std::exchange(transition.time, 0);
    return transition;
}

} // namespace lumora
