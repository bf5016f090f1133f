#pragma once

#include "foundation/edition/SettingsClass.h"
#include "ui/web/PageFrame.h"

namespace lumora {

/// A panel for a page that belongs to a dialog, such as its privacy policy. It fades in, can load before it is visible,
/// and moves into a headset and back.
class WebViewHandler : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    /// Missing values come from the fields below. A missing position comes from the dialogs above, if there are any.
    struct Place {
        std::optional<glm::vec3> worldPos, rotation;
        std::optional<float> distance, scale;
    };
    /// `fadeIn` is in seconds.
    void LoadAndShowUrl(const std::string& url, float fadeIn, const Place& place = {});
    void LoadAndShowHtml(const std::string& html, float fadeIn, const Place& place = {});
    void PreloadPage(const std::string& url);
    /// Hides the panel and ends the page.
    void Hide();
    /// Hides all panels of this kind that can be seen. False when there is none.
    static bool HideAll();
    bool isVisible = false;

    SETTING(glm::vec3, defaultPosition, glm::vec3(2000, 0, 0), "where its viewer stands; metres");
    SETTING(glm::vec3, defaultRotation, glm::vec3(0), "degrees");
    SETTING(float, defaultDistance, 1.45f, "metres");
    SETTING(float, defaultScale, 1, "of the whole panel");
    SETTING(std::string, offlineHtml,
            "<html><body><h1>Offline</h1><p>Unable to connect to the internet.</p></body></html>",
            "shown without internet; it may hold {{message}}, {{refresh}} and {{url}}");

private:
    PageFrame& Frame();
    void FadeIn(float seconds, const Place& place);
    void Stand();

    Ref<Rectangle> webCanvas;
    Place wanted;
};

/// Beside a label: opens a link in the text in a panel when it is clicked.
class HyperlinkAuto : public Component, public SettingsClass, public PointerClick {
public:
    using SettingsClass::SettingsClass;
    void Start() override;
    void OnPointerClick(PointerEvent& event) override;

    SETTING(Ref<Object>, webView, {}, "the object with the WebViewHandler");
};

} // namespace lumora
