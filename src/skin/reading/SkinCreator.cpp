#include "skin/reading/SkinCreator.h"

#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/ports/EventManager.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinElement.h"
#include "skin/pointers/DragToReposition.h"
#include "skin/reading/SkinDocument.h"
#include "skin/reading/TreeBuild.h"
#include "state/skin/SkinLoadState.h"
#include "ui/canvases/FollowWithInterval.h"

namespace lumora {

SkinElement* SkinCreator::ProcessElement(const pugi::xml_node& node, Object& parent, SkinElement* parentElement) {
    TreeBuild build;
    Ref<SkinElement> element = build.Make(node, parent, parentElement);
    build.Finish();
    return element.Get();
}

void SkinCreator::InitElementTree(SkinElement& element) {
    TreeBuild build;
    build.SetUp(element);
    build.Finish();
}

void SkinCreator::FinishCanvas(SkinCanvasHolder& holder, SkinElement* root) {
    if (!root) return holder.GetObject().Destroy();
    holder.Init();
    if (auto* follow = holder.Get<FollowWithInterval>()) InitDragToReposition(*follow);
}

std::string SkinCreator::ObjectName(std::string_view id, const Object& parent) {
    std::string name = Replace(std::string(id), "/", "_");
    return parent.Child(name) ? fmt::format("{} ({})", name, parent.Children().size()) : name;
}

void SkinCreator::AddHotspotTemplate(const pugi::xml_node& node) {
    SkinGlobals::hotspotXmlNodes[ChildText(node, "id")] = node;
}

bool SkinCreator::IsOnlyForBrowsers(std::string_view id) {
    return ContainsIgnoringCase(id, "_novr") || ContainsIgnoringCase(id, "_webonly");
}

void SkinCreator::ReportMistake(const std::string& text) {
    // A limit, since nobody reads more, and logic can produce new mistakes for ever.
    constexpr size_t mostMistakes = 200;
    if (mistakesTold.size() >= mostMistakes || !mistakesTold.insert(text).second) return;
    Log::Warning("[SkinCreator] {}", text);
    EventManager::onAuthorError(text);
}

void SkinCreator::ReportMistake(pugi::xml_node part, std::string_view text) {
    for (; part; part = part.parent())
        for (auto [kind, name] : {std::pair("element", "id"), {"variable", "name"}})
            if (part.name() == std::string_view(kind))
                return ReportMistake(fmt::format("The {} \"{}\": {}", kind, part.child_value(name), text));
    ReportMistake(std::string(text));
}

} // namespace lumora
