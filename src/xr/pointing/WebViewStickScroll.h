#pragma once

#include "engine/scene/Object.h"

namespace lumora {

/// Beside a WebView: the controller's stick scrolls it while a pointer is on it.
class WebViewStickScroll : public Component {
public:
    void Update() override;
    /// The stick does not turn the view then.
    static bool PointerOverWebView();
};

} // namespace lumora
