#pragma once

#include "foundation/storage/FileKinds.h"
#include "hotspots/marks/HotspotMark.h"
#include "hotspots/opened/MediaHandler.h"
#include "ui/look/Look.h"

#include <functional>
#include <string_view>
#include <vector>

namespace lumora {

/// What the next click on a mark does while its medium is open.
enum class NextClick {
    /// It asks for the medium again: one that covers the mark has its own way to close.
    Opens,
    Ends,
    /// The medium stands on the mark's panel, and the click closes that. An area has no panel, and opens its medium
    /// alone.
    ClosesPanel
};

/// All that differs from one mode to the next.
struct HotspotModeRow {
    /// The value of "x_mode" in a tour's records.
    std::string_view name;
    HotspotMark::Sign sign;
    /// Marks of this mode wear the edition's default look, where there is one.
    bool takesDefaultLook = false;
    /// What the report of a walk calls the thing that a click shows; empty where a click leads elsewhere.
    std::string_view report = {};

    /// A Pano2VR tour's links to files with these endings have this mode.
    FileKinds::Endings files = {};

    // For what is opened.
    /// Only modes with a medium open something. The word stands in the name of the object that shows the medium
    /// ("mediaPdf_…"), and in the hotspot's state ("openPdf").
    std::string_view medium = {};
    /// Returns the object that shows or plays the medium, or null to refuse. The medium is open for as long as that
    /// object lives, and is closed by destroying it. The opener raises `EventManager::onMediaShown` when the medium has
    /// come, or has failed. Without an opener, a click shows the hotspot's title and description.
    std::function<Object*(HotspotVR& owner, MediaRequest request)> open = {};
    NextClick nextClick = NextClick::Opens;
    /// In the hotspot's state, an open medium goes by its address, and not by the name of its object.
    bool toldByAddress = false;
};

/// What a click on a hotspot does. There is one object for each mode, and modes are compared by their addresses.
struct HotspotMode : HotspotModeRow {
    /// Adds the mode to those that tours can use.
    explicit HotspotMode(HotspotModeRow row);
    HotspotMode(const HotspotMode&) = delete;

    /// The mode of a record in `TourState`; `none` for an unknown one.
    static const HotspotMode* Of(const Record& hotspot);
    /// What a link leads to that says no more than its address: a command, a node in braces, a tour, a medium or a
    /// page.
    static const HotspotMode& ForLink(std::string_view url);
    bool IsOf(const Record& hotspot) const { return Of(hotspot) == this; }
    void GiveTo(Record& hotspot) const { hotspot.Set("x_mode", std::string(name)); }
    /// In the order of their rows.
    static const std::vector<const HotspotMode*>& All();
};

namespace HotspotModes {

// What leads on.
inline HotspotMode node{{.name = "node", .sign = {true, Look::Icon::nextPlace}, .takesDefaultLook = true}};
inline HotspotMode tour{{.name = "tour", .sign = {true, Look::Icon::otherTour}}};
/// A krpano tour's link to another tour's file.
inline HotspotMode xml{{.name = "xml", .sign = {true, Look::Icon::otherTour}}};
inline HotspotMode menu{{.name = "menu", .sign = {false, Look::Icon::menu}, .takesDefaultLook = true}};
inline HotspotMode command{{.name = "command", .sign = {false, Look::Icon::command}, .takesDefaultLook = true}};

// What shows more.
/// A click shows the description, if there is one.
inline HotspotMode none{{.name = "none", .sign = {false, Look::Icon::text}, .report = "description"}};
inline HotspotMode question{{.name = "question", .report = "question"}};
/// Models stand in the node by themselves, without a mark.
inline HotspotMode model{{.name = "3dmodel", .files = FileKinds::modelFormats}};

// What is opened.
inline HotspotMode image{{.name = "image",
                          .sign = {false, Look::Icon::picture},
                          .report = "image",
                          .files = FileKinds::imageFormats,
                          .medium = "Image",
                          .open = MediaHandler::OpenImage,
                          .nextClick = NextClick::ClosesPanel}};
inline HotspotMode pdf{{.name = "pdf",
                        .sign = {false, Look::Icon::document},
                        .report = "pdf",
                        .files = FileKinds::pdfFormats,
                        .medium = "Pdf",
                        .open = MediaHandler::OpenPdf}};
inline HotspotMode video{{.name = "video",
                          .sign = {false, Look::Icon::play},
                          .report = "video",
                          .files = FileKinds::videoFormats,
                          .medium = "Video",
                          .open = MediaHandler::OpenVideo}};
inline HotspotMode audio{{.name = "audio",
                          .sign = {false, Look::Icon::sound},
                          .report = "audio",
                          .files = FileKinds::audioFormats,
                          .medium = "Audio",
                          .open = MediaHandler::OpenAudio,
                          .nextClick = NextClick::Ends}};
/// `MediaHandler` plugs its opener in where the edition allows web pages.
inline HotspotMode url{{.name = "url",
                        .sign = {false, Look::Icon::webPage},
                        .takesDefaultLook = true,
                        .report = "page",
                        .medium = "Web",
                        .toldByAddress = true}};

} // namespace HotspotModes

} // namespace lumora
