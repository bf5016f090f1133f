#pragma once

#include "foundation/values/Record.h"
#include "ui/web/PageFrame.h"

namespace lumora {

/// A web page that stands in a node, and follows the tour's language.
class WebElement : public Component {
public:
    /// Makes all pages that the tour has for a node, or for the nodes of both eyes. They end with the node.
    static void CreateWebElements(const std::vector<std::string>& nodes);

private:
    static void Create(const std::string& nodeId, const Record& properties);
    void UpdateLanguage();

    Ref<PageFrame> frame;
    /// The tour's HTML, which names the page.
    std::string rawCode;
    Address loadedUrl;
};

} // namespace lumora
