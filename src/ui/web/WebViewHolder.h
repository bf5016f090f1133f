#pragma once

#include "ui/web/HostedFilm.h"

#include <functional>
#include <string>

namespace lumora {

/// The browser panel: one page at a time, over a flat screen or before the eyes. It closes when the node ends.
class WebViewHolder : public Component, public Singleton<WebViewHolder> {
public:
    /// Does nothing in an edition without web pages.
    static void Build();
    void Awake() override;

    // These functions return the object that shows the page: destroying it closes the panel.
    /// Opens an address that a tour's element names. `onClosed` is called when the page is closed, but not when its
    /// place is left.
    Object* ShowWebView(const std::string& url, const std::string& authoredId = {},
                        std::function<void()> onClosed = {});
    /// Opens a page of the player's own, such as a report.
    Object* ShowHtmlView(const std::string& htmlText);
    /// Opens an empty panel for a film. The caller may darken the things behind it.
    HostedFilm& ShowVideoEmbed(float fov, float distance);
    void HideWebView(bool sendClick = true);
    bool IsOpen() const { return bool(panel); }
    bool IsInView() const;
    /// Whether a page is open, and no film.
    bool ShowsPage() const { return panel && backdrop; }

    struct Sizes {
        /// The page's size in pixels; angle and distance are in degrees and metres, for a headset.
        glm::vec2 resolution;
        float fov, distance;
    };
    /// The usual sizes, unless the address has "vrres", "vrfov" or "vrdistance".
    static Sizes SizesFor(std::string_view url);

private:
    /// The page goes with its place.
    void Leave();
    PageFrame& Open(const Sizes& sizes, bool isFilm);
    void AddBackdrop();
    void StandOnScreen(const Sizes& sizes);
    void StandInWorld(const Sizes& sizes);

    Ref<Object> panel, backdrop;
    Ref<Rectangle> canvas, window;
    std::function<void()> whenClosed;
};

} // namespace lumora
