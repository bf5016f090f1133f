#include "skin/pages/SkinElementWebPlayer.h"

#include "engine/base/Clock.h"
#include "engine/scene/MethodTable.h"

namespace lumora {

[[maybe_unused]] static const bool pageCanBeChosen =
    MethodTable::Add<SkinElementWebPlayer>(
        "LoadWebPage", [](SkinElementWebPlayer& page, std::string_view url) { page.LoadWebPage(std::string(url)); }) &&
    MethodTable::Add<SkinElementWebPlayer>("CloseWebPage",
                                           [](SkinElementWebPlayer& page, auto) { page.CloseWebPage(); });

static Rectangle& PlaceWithin(Object& object) {
    constexpr glm::vec2 size{800, 600};
    return object.Get<Rectangle>() ? Rectangle::Create("WebObject", object).Fill()
                                   : Canvas::CreateInWorld("WebObject", size, 1 / size.x, &object);
}

void SkinElementWebPlayer::Start() {
    if (!frame && !webUrl.empty()) LoadWebPage(webUrl);
}

void SkinElementWebPlayer::LoadWebPage(const std::string& url) {
    webUrl = url;
    if (!frame) {
        frame = PageFrame::AddTo(PlaceWithin(GetObject()));
        frame->GetObject().SetSiblingIndex(0);
        frame->useKeyboard = false;
        frame->View().dragScrolls = WebView::Scrollers::All;
        frame->onSettled.Add(*this, [this](bool shown) {
            if (!shown) return;
            const std::string& title = frame->View().Page().title;
            pageUrl = webUrl;
            pageTitle = title.empty() ? "Untitled" : title;
            pageStart = Time::UnscaledNow();
        });
    }
    frame->ShowNamed(url);
}

void SkinElementWebPlayer::CloseWebPage() {
    pageUrl = pageTitle = {};
    pageStart = 0;
}

} // namespace lumora
