#pragma once

#include <pugixml.hpp>

#include <string>
#include <string_view>

namespace lumora {

/// The featured tours as an XML file, which any web server can hold:
/// `<lumora><tourlist_vr><tour url="..." title="..." author="..." image0="..."/></tourlist_vr></lumora>`
class TourFeed {
public:
    /// Fills TourLists' two lists. Gives the reason when it is no such file, and nothing changes then. Addresses in it
    /// go from its own.
    static std::string Apply(std::string_view text, std::string_view address);

    /// The part of a list that is for this version of the program, if there is one: of several, the one that begins
    /// last.
    static pugi::xml_node FindMatchingVariant(const pugi::xml_node& list, int version);

    /// Hands a picture that the server announces to those in the scene which show it.
    static void AnnouncePicture(std::string_view imageId, const std::string& address, std::string_view version);
};

} // namespace lumora
