#pragma once

#include "engine/base/Maths.h"

#include <string_view>
#include <utility>

namespace lumora {

/// The colour that an author named: "red", "red,128" (with opacity), "maincolor", "rgba(255,128,0,0.5)",
/// "255/128/0/64", "#FF8000", "FF800080", "FF8000,64" or an HTML name. Some names have colours of our own: "cyan" is
/// the blue of the interface. An empty text gives black. An unreadable one gives white, and a line in the log.
Colour GetColorFromString(std::string_view text);

/// While this lives, a colour that can't be read is told to the tour's author as one of this element: its kind, and its
/// id, which must live as long.
class ColourOwner {
public:
    ColourOwner(std::string_view kind, std::string_view id);
    ColourOwner(const ColourOwner&) = delete;
    ~ColourOwner();

private:
    std::pair<std::string_view, std::string_view> former;
};

} // namespace lumora
