#pragma once

#include "engine/base/Texts.h"
#include "engine/web/WebPage.h"

#include <fmt/format.h>

#include <vector>

namespace lumora {

/// A web page without a browser. It records its commands, and the test acts as the page.
class ScriptedPage : public WebPage {
public:
    /// While it exists, all new pages are scripted ones.
    class All {
    public:
        All() {
            opener = [this] {
                auto page = std::make_unique<ScriptedPage>();
                pages.emplace_back(*page);
                return page;
            };
        }
        ~All() { opener = nullptr; }
        /// The open pages, oldest first.
        std::vector<ScriptedPage*> Open() const {
            std::vector<ScriptedPage*> open;
            for (auto& page : pages)
                if (page) open.push_back(page.Get());
            return open;
        }

    private:
        std::vector<Ref<ScriptedPage>> pages;
    };

    void SetLooks(const Looks& newLooks) override { looks = newLooks; }
    void Load(const lumora::Address& newAddress, const std::string& newHtml) override {
        address = newAddress.Text();
        html = newHtml;
        heard.push_back("load " + address);
    }
    Pending<std::string> Run(const std::string& script) override {
        heard.push_back("run " + script);
        return Pending<std::string>::Of({});
    }
    void Point(Touch touch, glm::vec2 point, int) override {
        if (touch != Touch::Move)
            heard.push_back(fmt::format("{} {:.0f},{:.0f}", touch == Touch::Down ? "down" : "up", point.x, point.y));
    }
    void Scroll(glm::vec2, glm::vec2 pixels) override {
        heard.push_back(fmt::format("scroll {},{}", std::lround(pixels.x), std::lround(pixels.y)));
    }
    void Press(const PageKey& key) override { heard.push_back((key.control ? "key Ctrl+" : "key ") + key.name); }

    /// Shows a plain picture and reports that the page has loaded.
    void Arrive() {
        Image picture(4, 4);
        std::ranges::fill(picture.pixels, 255);
        onLoaded();
        if (looks.seen) onPicture(picture);
    }
    /// The commands since the last call: "load ADDRESS | down 10,20 | scroll 0,50 | key a | run SCRIPT".
    std::string Heard() { return Join(std::exchange(heard, {}), " | "); }

    Looks looks;
    std::string html;

private:
    std::vector<std::string> heard;
};

} // namespace lumora
