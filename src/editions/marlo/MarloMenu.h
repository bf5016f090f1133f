#pragma once

#include "engine/ui/Canvas.h"
#include "foundation/edition/SettingsClass.h"
#include "ui/web/PageFrame.h"

#include <string>
#include <vector>

namespace lumora {

/// The menu of a phone's edition: a web page that fills the screen. The page posts messages to open other pages over
/// itself and to start tours: `lumora.postMessage({kind: 'vrtours', url: 'https://example.org/tour/'})`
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
    /// Whether the menu, or a page that it has opened, is visible.
    bool IsShown() const { return webCanvas->Active(); }

private:
    struct ContentMessage {
        std::string kind, url, title;
    };
    void LoadWebMenu();
    /// Called when a server has set another address for the menu.
    void OnServerSettingsParsed();
    std::string PrepareMenuUrl();
    PageFrame& AddPage(std::string name);

    void OnJavaScriptMessage(const PageFrame& sender, const std::string& text);
    void HandleContentMessage(const PageFrame& sender, const ContentMessage& message);
    /// Any page may ask to be closed. Everything else is only allowed to pages of the menu's own host and of the hosts
    /// in the settings.
    bool MayOrder(const std::string& page) const;

    void CreateContentWebView(const ContentMessage& message);
    void RemoveContentWebView();
    void HandleBackButton();

    void ApplyOrientationPolicy() const;
    void ApplyCutoutPadding() const;
    void ApplyContentSafeAreaBars();

    Ref<Object> webCanvas;
    Ref<PageFrame> mainWebView;
    /// The topmost page; older ones are below it.
    Ref<PageFrame> currentContentWebView;
    std::string currentMenuAddress;
    /// `currentMenuAddress` as the browser gets it.
    std::string menuPage;
    bool contentBarsActive = false;
    Rect lastAppliedSafeArea;
    float lastAppliedScaleFactor = 0;
};

} // namespace lumora
