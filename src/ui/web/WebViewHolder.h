#pragma once

#include "ui/web/HostedFilm.h"

#include <string>

namespace lumora {

/// The browser panel: one page at a time, over a flat screen or before the eyes. A node's end closes it.
class WebViewHolder : public Component, public Singleton<WebViewHolder> {
public:
    /// There is none in an edition without web pages.
    static void Build();
    void Awake() override;

    // Each answers with the object that shows the page: destroying it closes the panel.
    /// An address that a tour names.
    Object* ShowWebView(const std::string& url);
    /// A page of the player's own: a report, say.
    Object* ShowHtmlView(const std::string& htmlText);
    /// Without a film yet. Whoever opens it darkens what lies behind, if he wants to.
    HostedFilm& ShowVideoEmbed(float fov, float distance);
    void HideWebView(bool sendClick = true);
    bool IsOpen() const { return bool(panel); }

    struct Sizes {
        /// Pixels of the page; degrees and metres in a headset.
        glm::vec2 resolution;
        float fov, distance;
    };
    /// The usual ones, unless the address has "vrres", "vrfov" or "vrdistance".
    static Sizes SizesFor(std::string_view url);

private:
    PageFrame& Open(const Sizes& sizes, bool isFilm);
    void AddBackdrop();
    void StandOnScreen(const Sizes& sizes);
    void StandInWorld(const Sizes& sizes);

    Ref<Object> panel, backdrop;
    Ref<Rectangle> canvas, window;
};

} // namespace lumora
