/*
 * Opens pages through the replaceable opener, or else as a BrowserPage.
 */
#include "engine/web/WebPage.h"

#include "engine/web/BrowserPage.h"

namespace lumora {

std::unique_ptr<WebPage> WebPage::Open() { return opener ? opener() : std::make_unique<BrowserPage>(); }

} // namespace lumora
