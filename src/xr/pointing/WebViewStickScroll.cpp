/*
 * Scrolls by a share of the page's own size, so the speed looks alike on small and large pages.
 */
#include "xr/pointing/WebViewStickScroll.h"

#include "engine/base/Clock.h"
#include "engine/scene/World.h"
#include "engine/web/WebView.h"
#include "xr/devices/ControllerButtons.h"

namespace lumora {

void WebViewStickScroll::Update() {
    // Speed in pages a second.
    constexpr float scrollSpeed = 1.2f, deadzone = 0.3f;
    WebView& view = *Get<WebView>();
    // Each axis is cut off by itself: (0.2, 0.5) becomes (0, 0.5), which scrolls straight, by 0.6
    // pages a second.
    glm::vec2 stick = ControllerButtons::PrimaryAxis * glm::step(deadzone, glm::abs(ControllerButtons::PrimaryAxis));
    if (view.Hovered() && stick != glm::vec2(0))
        view.Scroll(glm::vec2(stick.x, -stick.y) * view.PageSize() * scrollSpeed * float(Time::Delta()));
}

bool WebViewStickScroll::PointerOverWebView() {
    return std::ranges::any_of(World::Get().All<WebView>(), &WebView::Hovered);
}

} // namespace lumora
