#pragma once

#include "scripts/ScriptTarget.h"
#include "skin/logic/ElementRoles.h"
#include "ui/web/PageFrame.h"

namespace lumora {

class SkinElement;

/// Beside a text element whose text is a web page. The page is made when it is first seen; a hidden one is kept for a
/// while (WebViewRetentionPool), so that it comes back as it was, but not for the next visitor.
class SkinWebContent : public Component, public WebPageRole, public ScriptTarget {
public:
    // Text from outside is still sealed in both parameters.
    void ShowHtml(const std::string& body);
    /// False, and nothing changes, when the text names no page that may be shown.
    bool ShowFrame(const std::string& text);
    /// Call this when the text is no longer a page.
    void Leave();
    bool IsWebPage() const { return bool(webUrl); }

    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void DestroyRetainedWebView();

    void ExecuteJavaScript(std::string_view script) override;
    bool Mute(bool on) override;
    bool ToggleMute() override { return Mute(!webPageIsMuted); }
    bool SetVolume(float newVolume) override;

private:
    SkinElement& Element() const;
    void SetContent(Address address, std::string html, bool holdsForeignText);
    void ApplyWebContent();
    void CreateFrame();
    void ReportOpened();
    void CloseLastWebPage();
    void KeyPressed();

    Ref<PageFrame> frame;
    /// Empty while it is no page.
    Address webUrl;
    std::string webHtmlContent;
    bool trusted = true, webContentDirty = false, webPageIsMuted = false;
    float volume = 1;
    /// The page for which "Open" was sent to the statistics.
    std::string pageUrl, pageTitle;
    double pageStart = 0;
};

} // namespace lumora
