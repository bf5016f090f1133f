#pragma once

#include "foundation/edition/SettingsClass.h"
#include "ui/web/PageFrame.h"

namespace lumora {

/// A panel for a page that belongs to a dialog: its privacy policy, say. It fades in, can load before it is seen, and
/// goes along into a headset and back.
class WebViewHandler : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    /// What is not given comes from the fields below; the position, from the dialogs above it if there are any.
    struct Place {
        std::optional<glm::vec3> worldPos, rotation;
        std::optional<float> distance, scale;
    };
    /// `fadeIn` is seconds.
    void LoadAndShowUrl(const std::string& url, float fadeIn, const Place& place = {});
    void LoadAndShowHtml(const std::string& html, float fadeIn, const Place& place = {});
    void PreloadPage(const std::string& url);
    /// The page ends.
    void Hide();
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

/// Beside a label: a click on one of its links opens that in a panel.
class HyperlinkAuto : public Component, public SettingsClass, public PointerClick {
public:
    using SettingsClass::SettingsClass;
    void OnPointerClick(PointerEvent& event) override;

    SETTING(Ref<Object>, webView, {}, "the object with the WebViewHandler");
};

} // namespace lumora
