#pragma once

#include "engine/base/Files.h"
#include "foundation/edition/AppController.h"
#include "foundation/edition/AppFonts.h"
#include "foundation/edition/AppGraphics.h"
#include "foundation/edition/AppLrsSettings.h"
#include "foundation/edition/AppQuestionSettings.h"
#include "foundation/edition/AppSessionSettings.h"
#include "foundation/edition/AppSettings.h"
#include "foundation/edition/AppSkinSettings.h"
#include "foundation/edition/AppStreamSettings.h"
#include "foundation/edition/BrandHandler.h"
#include "foundation/edition/ColorSettings.h"
#include "foundation/edition/ObjectSwitcher.h"
#include "foundation/edition/PrivacySettings.h"
#include "foundation/preferences/PreferencesOverride.h"

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace lumora {

/// The edition: everything in which one product differs from another and that no user sets.
/// `Customization::Get().appSettings.startFOV`
class Customization {
public:
    /// Holds every default until an edition is loaded.
    static Customization& Get();

    /// Reads editions/<name>/edition.json among the program's own files, after that of the edition which it names as
    /// "basedOn", the edition's keys and tokens, and overrides of the build configuration such as "viewerMode=Server".
    /// The log names each mistake with its line, and the rest is taken. False when the program must not start like
    /// that. Call this before anything reads a setting.
    bool Load(std::string_view name, const std::vector<std::string>& overrides = {});
    /// Back to the defaults. For tests.
    void Reset();

    /// The edition's name, which is that of its folder; empty before one is loaded.
    std::string Name() const { return folders.empty() ? std::string() : folders.front().filename().string(); }
    /// What its users know it by; AppInfo::appName adds the kind of device to it.
    const std::string& ProductName() const;
    /// A file that a setting names, in the edition's folder or else in that of an edition on which it is based; empty
    /// for an empty one.
    Path File(std::string_view file) const;
    /// These folders, the edition's own first.
    const std::vector<Path>& OwnFolders() const { return folders; }
    /// Calls `ask` while the settings have other values than the command line gives: what is different then was asked
    /// for there.
    void WithOtherOverrides(const std::function<void()>& ask);
    /// Every setting with its default and its meaning, a line each: for people who write an edition.
    static std::string ListSettings();

    AppSettings appSettings;
    AppGraphics appGraphics;
    BuildIcons buildIcons;
    ColorSettings colorSettings;
    AppSkinSettings appSkinSettings;
    AppFonts appFonts;
    AppQuestionSettings appQuestionSettings;
    AppLrsSettings appLrsSettings;
    AppSessionSettings appSessionSettings;
    AppStreamSettings appStreamSettings;
    PrivacySettings privacySettings;
    PreferencesOverride preferencesOverride;
    AppController appController;
    ObjectSwitcher objectSwitcher;
    BrandHandler brandHandler;

private:
    Customization();
    void ReadSettings(class SettingsReader& reader);
    std::vector<Path> folders;
    struct Otherwise {
        AppSettings appSettings;
        PrivacySettings privacySettings;
    };
    std::optional<Otherwise> otherwise;
};

} // namespace lumora
