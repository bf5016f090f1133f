#include "state/tour/TourNames.h"

#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "foundation/storage/Addresses.h"

namespace lumora {

std::string NameOfFolder(const std::string& address) {
    bool web = IsWebAddress(address);
    Path folder = Address::OfTour(WithoutCredentials(address)).Folder().Text();
    std::string name = folder.parent_path().filename().string();
    return web ? UnescapeUrl(name) : name;
}

} // namespace lumora
