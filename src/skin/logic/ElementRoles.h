#pragma once

#include <string>
#include <string_view>

namespace lumora {

// Functions that actions need from elements of certain types. A component beside the SkinElement provides them.

class MapRole {
public:
    virtual ~MapRole() = default;
    virtual void ShowMap(std::string_view mapId) = 0;
    virtual void CenterNode() = 0;
    virtual void MapSetZoom(float zoom) = 0;
    virtual void MapZoomIn() = 0;
    virtual void MapZoomOut() = 0;
    virtual void MapZoomBounds() = 0;
    virtual void MapSetFilter(std::string_view filter) = 0;
};

class WebPageRole {
public:
    virtual ~WebPageRole() = default;
    /// Parts of the script may be sealed (SealedText.h): they must reach the page as data.
    virtual void ExecuteJavaScript(std::string_view script) = 0;
};

} // namespace lumora
