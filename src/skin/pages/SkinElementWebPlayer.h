#pragma once

#include "foundation/edition/SettingsClass.h"
#include "ui/web/PageFrame.h"

namespace lumora {

/// One web page that fills the rectangle of its object, beneath all else in it. An object of the world, which has none,
/// gets a board one metre wide.
class SkinElementWebPlayer : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    void LoadWebPage(const std::string& url);
    /// Forgets what is below; the page stays.
    void CloseWebPage();
    /// Of the page that has come; seconds since the program's start.
    std::string pageUrl, pageTitle;
    double pageStart = 0;

    SETTING(std::string, webUrl, "", "the page's address");

private:
    Ref<PageFrame> frame;
};

} // namespace lumora
