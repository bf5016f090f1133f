#pragma once

#include "engine/web/WebPage.h"

#include <vector>

namespace lumora {

/// A page without a browser, for tests: it notes what it is told, and they play its part.
class ScriptedPage : public WebPage {
public:
    /// While one of these lives, all pages that open are scripted.
    class All {
    public:
        All();
        ~All() { opener = nullptr; }
        /// Those that are open, the oldest first.
        std::vector<ScriptedPage*> Open() const;

    private:
        std::vector<Ref<ScriptedPage>> pages;
    };

    void SetLooks(const Looks& newLooks) override { looks = newLooks; }
    void Load(const std::string& newAddress, const std::string& newHtml) override;
    Pending<std::string> Run(const std::string& script) override;
    void Point(Touch touch, glm::vec2 point, int clicks) override;
    void Scroll(glm::vec2 point, glm::vec2 pixels) override;
    void Press(const PageKey& key) override;

    /// Gives a plain picture, and tells that it has loaded.
    void Arrive();
    /// What it was told since this was last asked: "load ADDRESS | down 10,20 | scroll 0,50 | key a | run SCRIPT".
    std::string Heard();

    Looks looks;
    std::string html;

private:
    std::vector<std::string> heard;
};

} // namespace lumora
