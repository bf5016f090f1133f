#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Beside a WebView: scrolls the page with the controller's stick while a pointer is on it.
class WebViewStickScroll : public Component {
public:
    void Update() override;
    /// Whether a pointer is on a web page: the stick does not turn the view then.
    static bool PointerOverWebView();
};

} // namespace lumora
