#include "skin/logic/GivenContent.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "foundation/values/ScenePaths.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/ElementLookup.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/ElementAction.h"
#include "skin/logic/ElementTexts.h"
#include "skin/types/SkinElementHotspot.h"
#include "state/tour/TourState.h"

namespace lumora {

namespace {

std::vector<pugi::xml_node> ActionsIn(const pugi::xml_node& part) {
    std::vector<pugi::xml_node> actions;
    part.find_node([&](const pugi::xml_node& node) {
        if (std::string_view(node.name()) == "action") actions.push_back(node);
        return false;
    });
    return actions;
}

pugi::xml_node TemplateOf(const Record& mark) {
    auto found = SkinGlobals::hotspotXmlNodes.find(mark["skinid"]);
    return found == SkinGlobals::hotspotXmlNodes.end() ? pugi::xml_node() : found->second;
}

GivenContent::Giver NameOf(const SkinElement& acting, const pugi::xml_node& action) {
    GivenContent::Giver giver;
    const SkinElement* mark = acting.parentHotspot.Get();
    if (mark && mark->hotspot) giver.node = mark->hotspot->nodeId, giver.mark = mark->hotspot->id;
    bool isPart = mark && (mark == &acting || acting.GetObject().IsBelow(mark->GetObject()));
    if (!isPart) giver.element = acting.GetObject().ScenePath();
    auto actions = ActionsIn(isPart ? TemplateOf(mark->hotspot->dict) : acting.xmlNode);
    giver.action = int(std::ranges::find(actions, action) - actions.begin());
    return giver;
}

/// A mark that only fills in its values: the real one may stand in a place that was left.
class UnseenMark {
public:
    UnseenMark(const Record& data, const std::string& node)
        : element(SkinElement::Create("Mark", Object::CreateInactive("UnseenMark"))) {
        element.skin_id = data["skinid"];
        element.parentHotspot = element;
        element.GetObject().Add<SkinElementHotspot>().SetHotspotValues(data, node);
    }
    UnseenMark(const UnseenMark&) = delete;
    ~UnseenMark() { element.GetObject().Parent()->Destroy(); }

    SkinElement& element;
};

std::string ValueFor(const SkinElement& target, const SkinElement& acting, const ElementAction& action) {
    std::string value = FormatSealed(action.actionvalue, acting);
    return target.skin_type == "text" ? value : Unseal(value);
}

/// Whether it is such an action, and the element is one of its targets.
bool Gives(const ElementAction& action, SkinElement& target) {
    if (action.type != "settext" && action.type != "setvalue") return false;
    auto targets = GetSkinElementsById(&target, action.actiontarget);
    return std::ranges::find(targets, &target) != targets.end();
}

} // namespace

void GivenContent::Give(SkinElement& target, const SkinElement& acting, const ElementAction& action) {
    Take(target, ValueFor(target, acting, action), action.actionvalue2, NameOf(acting, action.written));
}

void GivenContent::Take(SkinElement& target, std::string value, const std::string& kind, Giver giver) {
    auto before = target.elementComponent ? target.elementComponent->Content() : std::nullopt;
    Ref<SkinElement> self = target;
    target.SetValue(value, kind);
    // Values of other kinds are for browsers.
    bool isContent = before && (kind.empty() || kind == "0");
    if (!self || !isContent) return;
    auto* given = target.Get<GivenContent>();
    if (!given) {
        given = &target.GetObject().Add<GivenContent>();
        given->authored = *before;
    }
    given->giver = std::move(giver);
}

GivenContent::Giver GivenContent::GiverOf(const SkinElement& element) {
    auto* given = element.Get<GivenContent>();
    return given ? given->giver : Giver();
}

void GivenContent::ShowFrom(const Giver& giver, SkinElement& target) {
    if (GiverOf(target) == giver) return;
    if (giver == Giver()) {
        auto& given = *target.Get<GivenContent>();
        given.giver = {};
        return target.elementComponent->TakeBackContent(given.authored);
    }
    const Object* place = giver.element.empty() ? nullptr : FindInScene(giver.element);
    const SkinElement* acting = place ? place->Get<SkinElement>() : nullptr;
    std::optional<UnseenMark> mark;
    for (auto& data : TourState::RecordsOf(TourState::open.hotspotsDict, giver.node))
        if (data["id"] == giver.mark && !mark) mark.emplace(data, giver.node);
    if (!acting && !(mark && giver.element.empty())) return;
    auto actions = ActionsIn(acting ? acting->xmlNode : TemplateOf(mark->element.hotspot->dict));
    if (giver.action < 0 || size_t(giver.action) >= actions.size()) return;
    auto action = ElementAction::Read(actions[size_t(giver.action)]);
    if (Gives(action, target))
        Take(target, ValueFor(target, mark ? mark->element : *acting, action), action.actionvalue2, giver);
}

} // namespace lumora
