#include "skin/types/SkinElementNodeImage.h"

#include "engine/base/Texts.h"
#include "engine/ui/ScrollView.h"
#include "skin/SkinGlobals.h"
#include "skin/elements/SkinElement.h"
#include "skin/elements/SkinElementClone.h"

#include <fmt/format.h>

namespace lumora {

void SkinElementNodeImage::InitElement() {
    image = SkinPicture::Create(Element(), "image");
    image->animate = false;
    image->SetRadii(CornerRadii());
    OnContextChanged();
}

void SkinElementNodeImage::UpdateSize(float width, float height) {
    if (image) image->Fit({width, height});
}

void SkinElementNodeImage::OnContextChanged() {
    if (!image || nodeId == NodeOfContext()) return;
    nodeId = NodeOfContext();
    image->GiveBack();
    if (nodeId.empty()) return waiting.Stop();
    if (Element().elementDict.GetDictBool("lazyloading") || GetObject().GetAbove<ScrollView>(true))
        TryLazyLoad();
    else
        image->Borrow(Sources());
}

std::string SkinElementNodeImage::NodeOfContext() const {
    const SkinElement& element = Element();
    if (element.parentClone && !element.parentClone->currentNode.empty()) return element.parentClone->currentNode;
    if (!element.parentHotspot) return element.elementDict.GetDictString("nodeimagenodeid");
    std::string_view url = element.parentHotspot->hotspot ? element.parentHotspot->hotspot->url : std::string_view();
    return std::string(url.starts_with('{') && url.ends_with('}') ? url.substr(1, url.size() - 2) : "");
}

glm::vec4 SkinElementNodeImage::CornerRadii() const {
    const ElementProperties& properties = Element().elementDict;
    glm::vec4 radii(properties.GetDictFloat("imageborderradius"));
    auto split = Split(properties.GetDictString("imageborderradiussplitvalues"), "|");
    // The skin counts clockwise from the upper left.
    if (properties.GetDictBool("splitimageborderradius") && split.size() == 4)
        for (size_t i = 0; i < 4; i++) radii[int(i + 1) % 4] = float(ReadNumber(split[i]).value_or(0));
    return glm::max(radii, 0.f);
}

SkinPictureSources SkinElementNodeImage::Sources() const {
    auto& patterns = SkinGlobals::skinJsData.NodeImagePatterns;
    auto pattern = patterns.find(Replace(LowerAscii(Element().skin_id), " ", "_"));
    if (pattern == patterns.end()) pattern = patterns.find(FileNameOfId(Element().skin_id));
    if (pattern != patterns.end()) {
        std::string file = fmt::format("{}{}.{}", pattern->second.prefix, nodeId, pattern->second.extension);
        if (file.starts_with("skin/")) return SkinPictureSources::Files(file.substr(5));
        if (file.find('/') == file.npos) return SkinPictureSources::Files(file);
        return SkinPictureSources::At(SkinGlobals::ResolveTourUrl(file));
    }
    int format = Element().elementDict.GetDictInt("imageformat");
    std::string file = fmt::format("{}_{}.{}", FileNameOfId(Element().skin_id), nodeId, format == 0 ? "png" : "jpg");
    return SkinPictureSources::Files(file, format == 2 ? "jpga" : "");
}

void SkinElementNodeImage::TryLazyLoad() {
    if (!image || image->GetState() != PictureState::None || nodeId.empty() || !ActiveAndEnabled()) return;
    waiting.Stop();
    waiting = StartRoutine(LoadWhenNear());
}

/// Not only scrolling brings it near: so do a new size of the window, a filter, and a panel that slides in.
Routine SkinElementNodeImage::LoadWhenNear() {
    constexpr double pause = 0.1;
    co_await Frames(2); // the element has its place by then
    while (!IsNearView()) co_await Seconds(pause);
    image->Borrow(Sources(), true);
}

bool SkinElementNodeImage::IsNearView() const {
    auto* view = GetObject().GetAbove<ScrollView>();
    if (!view) return true;
    const Rect& seen = view->Get<Rectangle>()->Local();
    auto corners = image->Place().WorldCorners();
    glm::vec2 one = view->GetObject().ToLocal(corners[0]), other = view->GetObject().ToLocal(corners[2]);
    // Within half a view of its edges.
    glm::vec2 apart = glm::abs((one + other) / 2.f - seen.Centre()) - glm::abs(other - one) / 2.f;
    return apart.x < seen.size.x && apart.y < seen.size.y;
}

} // namespace lumora
