#pragma once

#include <pugixml.hpp>

#include <string>
#include <string_view>

namespace lumora {

/// The featured tours as an XML file, which any web server can hold:
/// `<lumora><tourlist_vr><tour url="..." title="..." author="..." image0="..."/></tourlist_vr></lumora>`
class TourFeed {
public:
    /// Fills the two lists in TourLists. When the text is no such file, nothing changes and the reason is returned.
    /// Relative addresses start from the file's own.
    static std::string Apply(std::string_view text, std::string_view address);

    /// The part of a list for this version of the program, if there is one. When several fit, the one with the latest
    /// start counts.
    static pugi::xml_node FindMatchingVariant(const pugi::xml_node& list, int version);

    /// Gives a picture that the server announces to the components in the scene that show it.
    static void AnnouncePicture(std::string_view server, std::string_view imageId, std::string_view address,
                                std::string_view version);
};

} // namespace lumora
