#include "state/tour/TourLists.h"

#include "engine/base/Texts.h"

#include <atomic>

namespace lumora {

TourXml::TourXml(std::string_view address) : xmlFile(address) {
    std::string_view path = address.substr(0, address.find('?'));
    for (std::string_view ending : {".xml", ".xml.bytes"})
        if (EndsWithIgnoringCase(address, ending) || EndsWithIgnoringCase(path, ending)) return;
    xmlFile += address.ends_with('/') ? "pano.xml" : "/pano.xml";
}

void TourXml::SetTitle(std::string text) {
    title = std::move(text);
    titlesOverridden = true;
}

void TourXml::SetAuthor(std::string text) {
    author = std::move(text);
    titlesOverridden = true;
}

int TourXml::NextId() {
    static std::atomic<int> last = 0;
    return ++last;
}

void TourLists::Reset() {
    for (TourList* list : {&xmlFilesFeatured, &xmlFilesAssetBundles, &xmlFilesFavorites, &xmlFilesOnline,
                           &xmlFilesStorage, &xmlFilesAdded, &xmlFiles})
        list->Clear();
    currentMenu.clear();
    currentPage = 0;
}

} // namespace lumora
