/*
 * Notes loads, scripts, presses, scrolls and keys as lines of text, which Heard joins and clears,
 * while a test calls Arrive to raise the events a browser would. While an All lives, WebPage::Open
 * goes through its opener, which hands the page to the caller and keeps only a reference.
 */
#include "engine/web/ScriptedPage.h"

#include "engine/base/Texts.h"

#include <fmt/format.h>

namespace lumora {

ScriptedPage::All::All() {
    opener = [this] {
        auto page = std::make_unique<ScriptedPage>();
        pages.emplace_back(*page);
        return page;
    };
}

std::vector<ScriptedPage*> ScriptedPage::All::Open() const {
    std::vector<ScriptedPage*> open;
    // References stay in the list after their page is gone, so the empty ones are skipped.
    for (auto& page : pages)
        if (page) open.push_back(page.Get());
    return open;
}

void ScriptedPage::Load(const std::string& newAddress, const std::string& newHtml) {
    address = newAddress;
    html = newHtml;
    heard.push_back("load " + address);
}

Pending<std::string> ScriptedPage::Run(const std::string& script) {
    heard.push_back("run " + script);
    return Pending<std::string>::Of({});
}

void ScriptedPage::Point(Touch touch, glm::vec2 point, int) {
    // Moves leave no note, so hovering does not change the text a test compares.
    if (touch != Touch::Move)
        heard.push_back(fmt::format("{} {:.0f},{:.0f}", touch == Touch::Down ? "down" : "up", point.x, point.y));
}

void ScriptedPage::Scroll(glm::vec2, glm::vec2 pixels) {
    heard.push_back(fmt::format("scroll {},{}", std::lround(pixels.x), std::lround(pixels.y)));
}

void ScriptedPage::Press(const PageKey& key) { heard.push_back((key.control ? "key Ctrl+" : "key ") + key.name); }

void ScriptedPage::Arrive() {
    Image picture(4, 4);
    std::ranges::fill(picture.pixels, 255);
    onLoaded();
    if (looks.seen) onPicture(picture);
}

std::string ScriptedPage::Heard() { return Join(std::exchange(heard, {}), " | "); }

} // namespace lumora
