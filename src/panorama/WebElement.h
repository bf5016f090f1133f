#pragma once

#include "foundation/values/Record.h"
#include "ui/web/PageFrame.h"

namespace lumora {

/// A web page that stands in a node, and follows the tour's language.
class WebElement : public Component {
public:
    /// All that the tour has for a node, or for both eyes' nodes. They end with it.
    static void CreateWebElements(const std::vector<std::string>& nodes);
    /// Whether one of those of the shown node has yet to come.
    static bool IsLoading();

private:
    static void Create(const std::string& nodeId, const Record& properties);
    void UpdateLanguage();

    Ref<PageFrame> frame;
    /// The tour's HTML, which names the page.
    std::string rawCode, loadedUrl;
};

} // namespace lumora
