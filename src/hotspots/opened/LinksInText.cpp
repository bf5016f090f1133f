#include "hotspots/opened/LinksInText.h"

#include "engine/base/Pattern.h"
#include "engine/ui/PointerPlace.h"
#include "foundation/edition/Customization.h"
#include "foundation/ports/InteractionRule.h"
#include "hotspots/HotspotVR.h"

#include <fmt/format.h>

namespace lumora {

namespace {

const Pattern& Link() {
    static const Pattern link(R"re((<link="([^"]*)">)(.*?)(</link>))re");
    return link;
}

std::string Lit(const std::string& words) {
    const Colour& gold = Customization::Get().colorSettings.uiHotspotIconColorHighlight;
    glm::ivec3 parts = glm::round(glm::vec3(gold) * 255.f);
    return fmt::format("<color=#{:02x}{:02x}{:02x}>{}</color>", parts.r, parts.g, parts.b, words);
}

} // namespace

void LinksInText::AddTo(Label& text, HotspotVR& hotspot) {
    text.pointerTarget = true;
    auto& links = text.GetObject().Add<LinksInText>();
    links.text = text;
    links.hotspot = hotspot;
    links.ringShows = false;
}

std::vector<std::string> LinksInText::In(const std::string& text) {
    std::vector<std::string> addresses;
    for (auto& match : Link().FindAll(text)) addresses.push_back(match[2]);
    return addresses;
}

void LinksInText::OnPointerClick(PointerEvent& event) {
    if (event.button != MouseButton::Left || event.second) return;
    if (auto point = PlaceIn(text->Place(), event)) Open(text->LinkAt(*point));
}

bool LinksInText::TakesKeys() const { return Selectable::TakesKeys() && !In(text->Text()).empty(); }

void LinksInText::OnSelect() {
    Selectable::OnSelect();
    plain = text->Text();
    Choose(0);
}

void LinksInText::OnDeselect() {
    Selectable::OnDeselect();
    // It may have changed meanwhile, with the language.
    if (text->Text() == marked) text->SetText(plain);
}

bool LinksInText::OnMove(glm::ivec2 direction) {
    size_t next = chosen + size_t(direction.x - direction.y);
    if (next >= In(plain).size()) return false;
    Choose(next);
    return true;
}

void LinksInText::OnSubmit() {
    if (auto links = In(text->Text()); chosen < links.size()) Open(links[chosen]);
}

void LinksInText::Choose(size_t link) {
    chosen = link;
    size_t place = 0;
    marked = Link().ReplaceAll(
        plain, [&](auto& match) { return match[1] + (place++ == chosen ? Lit(match[3]) : match[3]) + match[4]; });
    text->SetText(marked);
}

void LinksInText::Open(const std::string& address) const {
    if (!address.empty() && hotspot && IsInteractionAllowed(GetObject())) hotspot->OpenLink(address);
}

} // namespace lumora
