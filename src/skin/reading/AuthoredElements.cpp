#include "skin/reading/AuthoredElements.h"

#include "LUMO-Tools/ParseCSS.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/LogicBlockText.h"
#include "skin/reading/TreeBuild.h"

namespace lumora {

namespace {

using PictureState = SkinElementSubComponent::PictureState;

PictureState PictureOfNode(const pugi::xml_node& node, const std::string& id) {
    PictureState worst = PictureState::None;
    for (auto& element : SkinGlobals::ElementsWithId(id)) {
        if (element->xmlNode != node || !element->elementComponent) continue;
        PictureState state = element->elementComponent->GetPictureState();
        if (state == PictureState::Loading) return state;
        worst = std::max(worst, state);
    }
    return worst;
}

void AddAuthored(const pugi::xml_node& parent, glm::vec2 room, std::vector<AuthoredElement>& all, int depth = 1) {
    if (depth > TreeBuild::deepestElement) return;
    auto pixels = [&](const std::string& x, const std::string& y) {
        return glm::vec2(ParseCSS::ParseCalcExpression(x, room.x).value_or(0),
                         ParseCSS::ParseCalcExpression(y, room.y).value_or(0));
    };
    for (auto& node : parent.children("element")) {
        ElementProperties properties(node);
        ElementPosition position = ParsePosition(properties);
        glm::vec2 size = pixels(position.widthcss, position.heightcss);
        glm::vec2 outer = size + 2.0f * float(ParseRectangle(properties).borderwidth);
        glm::vec2 anchor = AnchorPoint(position.anchor);
        glm::vec2 offset = GetCorrectPos(pixels(position.xposcss, position.yposcss), position.anchor);
        glm::vec2 corner = glm::vec2(anchor.x, 1 - anchor.y) * (room - outer) + glm::vec2(offset.x, -offset.y);
        const std::string& id = properties.GetDictString("id");
        all.push_back({id, properties.GetDictString("type"), corner, size, PictureOfNode(node, id),
                       GetStringFromLogicBlock(node)});
        AddAuthored(node, size, all, depth + 1);
    }
}

} // namespace

std::vector<AuthoredElement> AuthoredElements() {
    constexpr glm::vec2 screen(1280, 720);
    std::vector<AuthoredElement> all;
    if (SkinGlobals::document)
        for (auto& elements : SkinGlobals::document->select_nodes("//skin/elements"))
            AddAuthored(elements.node(), screen, all);
    return all;
}

} // namespace lumora
