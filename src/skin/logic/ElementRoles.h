#pragma once

#include <string>
#include <string_view>

namespace lumora {

// What actions ask of elements of certain types. A component beside the SkinElement plays the role.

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
    /// Parts of it may be sealed (SealedText.h): they are to reach the page as data.
    virtual void ExecuteJavaScript(std::string_view script) = 0;
};

} // namespace lumora
