#pragma once

#include "engine/ui/Canvas.h"
#include "foundation/edition/SettingsClass.h"
#include "ui/web/PageFrame.h"

#include <string>
#include <vector>

namespace lumora {

/// The menu of a phone's edition is a web page that fills the screen. By the messages that it posts, it opens other
/// pages over itself, and starts tours: `lumora.postMessage({kind: 'vrtours', url: 'https://example.org/tour/'})`
class MarloMenu : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(std::string, mainWebAddress, "marlo/index.html",
            "the menu's page, on the web or in the edition's folder \"web\"; a server can name another one");
    SETTING(std::vector<std::string>, allowedHosts, {},
            "hosts whose pages may open others and start tours, as those of the menu's own may");
    SETTING(bool, safeAreaBarsOnAndroid, false, "there too, a web tour keeps clear of the camera in the screen");
    SETTING(float, cutoutHeight, 0, "to try that on a desktop: the camera's pixels at the top of the upright screen");

    void Awake() override;
    void Start() override;
    void Update() override;

    void ShowWebMenu();
    void HideWebMenu();
    /// Whether it is on show, or a page that it has opened.
    bool IsShown() const { return webCanvas->Active(); }

private:
    struct ContentMessage {
        std::string kind, url, title;
    };
    void LoadWebMenu();
    /// When a server has named another address.
    void OnServerSettingsParsed();
    std::string PrepareMenuUrl();
    PageFrame& AddPage(std::string name);

    void OnJavaScriptMessage(const PageFrame& sender, const std::string& text);
    void HandleContentMessage(const PageFrame& sender, const ContentMessage& message);
    /// Any page may ask to be closed. Only those of the menu's own host, and of the allowed ones, may ask for more.
    bool MayOrder(const std::string& page) const;

    void CreateContentWebView(const ContentMessage& message);
    void RemoveContentWebView();
    void HandleBackButton();

    void ApplyOrientationPolicy() const;
    void ApplyCutoutPadding() const;
    void ApplyContentSafeAreaBars();

    Ref<Object> webCanvas;
    Ref<PageFrame> mainWebView;
    /// The newest one; those before it lie below.
    Ref<PageFrame> currentContentWebView;
    std::string currentMenuAddress;
    /// The same as the browser knows it.
    std::string menuPage;
    bool contentBarsActive = false;
    Rect lastAppliedSafeArea;
    float lastAppliedScaleFactor = 0;
};

} // namespace lumora
