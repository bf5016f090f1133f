#pragma once

#include "foundation/edition/SettingsClass.h"
#include "ui/web/PageFrame.h"

namespace lumora {

/// A web page that fills the rectangle of its object, beneath everything else in it. An object in the world, which has
/// no rectangle, gets a board one metre wide.
class SkinElementWebPlayer : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    void LoadWebPage(const std::string& url);
    /// Resets the fields below; the page stays.
    void CloseWebPage();
    /// Address and title of the page that has loaded, and when, in seconds since the program's start.
    std::string pageUrl, pageTitle;
    double pageStart = 0;

    SETTING(std::string, webUrl, "", "the page's address");

private:
    Ref<PageFrame> frame;
};

} // namespace lumora
