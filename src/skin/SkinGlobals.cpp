#include "skin/SkinGlobals.h"

#include "engine/base/Texts.h"
#include "engine/graphics/Display.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/AppInfo.h"
#include "foundation/ports/EventManager.h"
#include "foundation/preferences/Preferences.h"
#include "skin/elements/SkinCanvasHolder.h"
#include "skin/elements/SkinElement.h"
#include "skin/logic/ScriptNames.h"
#include "skin/logic/SkinRules.h"
#include "skin/pointers/SkinPointerCoordinator.h"
#include "skin/reading/SkinCreator.h"
#include "skin/reading/SkinLoader.h"
#include "skin/reading/SkinTemplate.h"
#include "skin/types/SkinPicture.h"
#include "state/skin/SkinLoadState.h"
#include "state/tour/TourState.h"
#include "ui/canvases/CanvasManager.h"

namespace lumora {

namespace {

using ElementList = std::vector<Ref<SkinElement>>;

struct ElementRegister {
    ElementList all;
    std::map<std::string, ElementList, std::less<>> byId;
    /// Some elements have ended. Elements often end in large numbers, and are removed together.
    bool untidy = false;

    void Tidy() {
        if (!std::exchange(untidy, false)) return;
        std::erase(all, nullptr);
        for (auto& [id, elements] : byId) std::erase(elements, nullptr);
        std::erase_if(byId, [](auto& entry) { return entry.second.empty(); });
    }
};
ElementRegister elementRegister;

ElementList LivingElements(ElementList elements) {
    std::erase(elements, nullptr);
    return elements;
}

std::string ApplyPngForWebp(std::string_view address) {
    constexpr std::string_view webp = ".webp";
    if (!Customization::Get().appSkinSettings.usePngForWebp || !EndsWithIgnoringCase(address, webp))
        return std::string(address);
    return std::string(address.substr(0, address.size() - webp.size())) + ".png";
}

} // namespace

SkinGlobals& SkinGlobals::Build() { return Instance() ? *Instance() : Object::Create("Skin").Add<SkinGlobals>(); }

void SkinGlobals::Awake() {
    if (!Claim(*this)) return;
    WorldCanvasHolder = Object::Create("WorldCanvasHolder", GetObject());
    HotspotHolder = Object::Create("HotspotHolder", GetObject());
    SoundHolder = Object::Create("SoundHolder", GetObject());
    EventManager::onResetTour.Add(*this, ResetSkin);
    EventManager::onTourExtrasLoaded.Add(*this, [](auto& node, auto&) { ScriptNames::CheckNode(node); });
    preferences.skinScale.onChange.Add(*this, [](Scope) {
        for (auto& holder : {WorldCanvasHolder, HotspotHolder})
            for (auto* canvas : holder->GetAllBelow<SkinCanvasHolder>(true)) canvas->UpdateCanvas();
    });
    GetObject().Add<SkinRules>();
    AddSkinDistanceCommand();
    StartRoutine(SkinTemplate::EnsureExtractedAsync());
}

void SkinGlobals::Update() {
    elementRegister.Tidy();
    SkinPicture::GiveUpWaiting();
    if (!SkinLoadState::skinParsed) return;
    SkinPointerCoordinator::Tick();
    SkinRules::Step();
}

void SkinGlobals::OnDestroy() {
    if (!Instance()) ResetSkin();
}

void SkinGlobals::AddElement(SkinElement& element) {
    elementRegister.all.emplace_back(element);
    elementRegister.byId[element.skin_id].emplace_back(element);
}

void SkinGlobals::RemoveElement(SkinElement&) { elementRegister.untidy = true; }

ElementList SkinGlobals::SkinElements() { return LivingElements(elementRegister.all); }

ElementList SkinGlobals::ElementsWithId(std::string_view id) {
    auto found = elementRegister.byId.find(id);
    return found == elementRegister.byId.end() ? ElementList() : LivingElements(found->second);
}

size_t SkinGlobals::ElementCount() { return elementRegister.all.size(); }

Address SkinGlobals::ResolveSkinUrl(std::string_view address) {
    if (address.empty()) return {};
    const std::string &skin = SkinLoadState::skinPath, &tour = TourState::loadingXmlPath;
    if (address.starts_with('/'))
        if (std::string own = (SkinTemplate::Folder() / "").string(); address.starts_with(own))
            return Address::OfTour(AppInfo::filePrefix + own).Named(address.substr(own.size()));
    if (address.find("://") != address.npos) return ResolveTourUrl(address);
    // From a folder within the tour's, all of the tour can be reached.
    if (skin.starts_with(tour)) return ResolveTourUrl(skin.substr(tour.size()).append(address));
    return TourState::Named(skin).Named(ApplyPngForWebp(address));
}

Address SkinGlobals::ResolveTourUrl(std::string_view address) { return TourState::Named(ApplyPngForWebp(address)); }

float SkinGlobals::EffectiveSkinScale() {
    float scale = preferences.skinScale.Get();
    return scale > 0 ? scale : 1;
}

glm::vec2 SkinGlobals::GetSkinScreenReference() {
    return CanvasManager::GetBrandScreenReference() / EffectiveSkinScale();
}

void SkinGlobals::ResetHotspots() {
    if (HotspotHolder) HotspotHolder->DestroyChildren();
    PanoElementsDict.clear();
}

void SkinGlobals::ResetSkin() {
    SkinLoader::CallOff();
    SkinLoadState::SetParsed(false);
    ResetHotspots();
    for (auto& holder : {SoundHolder, WorldCanvasHolder})
        if (holder) holder->DestroyChildren();
    SkinPointerCoordinator::Reset();
    elementRegister = {};
    skinJsData = {};
    hotspotXmlNodes.clear();
    skinXmlElementNodes.clear();
    xmlDefinitionOrder.clear();
    document.reset();
    SkinCreator::mistakesTold.clear();
    ScriptNames::Forget();
    onReset();
}

} // namespace lumora
