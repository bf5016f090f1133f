/*
 * Builds the web pages of a node as canvases in the world around the viewer. CreateWebElements
 * picks the records and hands them to Create, which sets up the objects and the frame.
 * UpdateLanguage finds the page's address in the translated HTML and loads it, first from Create
 * and then after each change of language.
 */
#include "panorama/WebElement.h"

#include "foundation/edition/Customization.h"
#include "foundation/language/ProjectTranslation.h"
#include "foundation/ports/EventManager.h"
#include "foundation/values/RecordValues.h"
#include "state/tour/NodeObjects.h"
#include "state/tour/TourState.h"
#include "ui/switches/SceneSwitches.h"
#include "ui/web/TourPages.h"

namespace lumora {

void WebElement::CreateWebElements(const std::vector<std::string>& nodes) {
    // The most pages in a node: a page is a process of the browser.
    constexpr int most = 16;
    if (!Customization::Get().appSettings.allowWeb) return;
    std::vector<std::string> ofFirstEye;
    int count = 0;
    for (auto& nodeId : nodes) {
        for (const Record& page : TourState::RecordsOf(TourState::open.webelementsDict, nodeId)) {
            // Both eyes see all pages, so a page that both nodes name is made only once.
            if (nodeId == nodes.front())
                ofFirstEye.push_back(page["code"]);
            else if (std::ranges::count(ofFirstEye, page["code"]) > 0)
                continue;
            // The count runs on across both eyes' nodes. The 17th page is reported and ends the
            // whole method, while the 16 before it stay.
            if (++count > most)
                return EventManager::onAuthorError(fmt::format("{} shows only its first {} web pages", nodeId, most));
            Create(nodeId, page);
        }
    }
}

void WebElement::Create(const std::string& nodeId, const Record& properties) {
    constexpr float canvasDistance = 3;
    auto angle = [&](const char* key) { return GetDictFloat(properties, key); };
    auto positive = [](float value, float otherwise) { return value > 0 ? value : otherwise; };
    glm::vec2 size(positive(float(GetDictInt(properties, "width")), 800),
                   positive(float(GetDictInt(properties, "height")), 600));
    // The width that fills the angle `fov` at this distance: 60 degrees give 2 * 3 * tan(30) =
    // 3.46 units. The limit of 179 keeps the half angle below 90 degrees, where the tangent has no
    // finite value.
    float width = 2 * canvasDistance * std::tan(glm::radians(std::min(positive(angle("fov"), 60), 179.0f)) / 2);

    Object& root =
        Object::Create(fmt::format("WebElement_{}_{}", nodeId, properties["id"]), NodeObjects::DummyBoth.Get());
    NodeObjects::Place(root);
    // Turning the root swings the holder around the viewer to its direction; the holder's own
    // rotation then tilts the page on the spot.
    root.SetLocalRotation(Euler(-angle("tilt"), -angle("pan"), -angle("rotz")));
    Object& holder = Object::Create("Holder", root);
    holder.SetLocalPosition({0, 0, canvasDistance});
    holder.SetLocalRotation(Euler(angle("rotx"), angle("roty"), 0));

    auto& element = root.Add<WebElement>();
    element.rawCode = properties["code"];
    element.frame = PageFrame::AddTo(Canvas::CreateInWorld("Canvas", size, width / size.x, &holder));
    element.frame->authoredId = properties["id"];
    element.frame->View().dragScrolls = WebView::Scrollers::Nobody;
    element.frame->View().GetObject().Add<MuteForMenu>();
    // Must run before the check below, which takes an address that is still empty as the author's
    // mistake.
    element.UpdateLanguage();
    if (element.loadedUrl.Empty())
        EventManager::onAuthorError(
            fmt::format("The web element \"{:.60}\" names no page that may be shown in src=\"...\"", properties["id"]));
    ProjectTranslation::onLanguageChanged.Add(element, [&element] { element.UpdateLanguage(); });
}

void WebElement::UpdateLanguage() {
    Address address = PageAddressOf(FrameSourceIn(ProjectTranslation::GetTranslation(rawCode)));
    // A translation without a usable address leaves the present page. The exchange stores the new
    // address and yields the old one, so a page that is the same in both languages is not loaded
    // again.
    if (address && std::exchange(loadedUrl, address) != address) frame->Show(address);
}

} // namespace lumora
