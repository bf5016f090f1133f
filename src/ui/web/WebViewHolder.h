#pragma once

#include "engine/scene/Object.h"

#include <string>

namespace lumora {

/// The browser panel: one page at a time, over a flat screen or before the eyes. A node's end closes it.
class WebViewHolder : public Component, public Singleton<WebViewHolder> {
public:
    // Each answers with the object that shows the page: destroying it closes the panel.
    /// An address that a tour names.
    Object* ShowWebView(const std::string& url);
    /// A page of the player's own: a report, say.
    Object* ShowHtmlView(const std::string& htmlText);
    void HideWebView(bool sendClick = true);
};

} // namespace lumora
