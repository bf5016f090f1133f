/*
 * Lists hidden web pages in the order of their hiding and destroys the oldest beyond the allowed
 * number.
 */
#include "skin/pages/WebViewRetentionPool.h"

#include "foundation/edition/Customization.h"
#include "skin/pages/SkinWebContent.h"

namespace lumora {

void WebViewRetentionPool::Retain(SkinWebContent& content) {
    Unretain(content);
    if (content.IsDestroyed()) return;
    retained.emplace_back(content);
    // The loop relies on DestroyRetainedWebView to shorten the list. A negative maximum counts as
    // 0.
    while (std::ssize(retained) > std::max(Customization::Get().appSkinSettings.webViewMaxRetain, 0))
        retained.front()->DestroyRetainedWebView();
}

/// Entries of an earlier skin are removed too.
void WebViewRetentionPool::Unretain(const SkinWebContent& content) {
    std::erase_if(retained, [&](auto& other) { return !other || other == &content; });
}

} // namespace lumora
