#pragma once

#include "editions/workshop/DeveloperCommands.h"
#include "editions/workshop/SelfTest.h"
#include "foundation/edition/SettingsClass.h"
#include "services/diagnostics/ProbeText.h"

#include <memory>
#include <optional>
#include <string>

namespace lumora {

// Tests of how files are downloaded, and of how a panorama finds its tiles.

/// Loads a file through the cache when a developer asks for it.
class CacheTests : public SelfTest, public SettingsClass, public DeveloperCommands {
public:
    using SettingsClass::SettingsClass;

    SETTING(bool, loadNow, false, "loads it once at the start, too");
    SETTING(std::string, url, "tours.xml", "a web address, or a file in the edition's folder \"web\"");
    SETTING(bool, preferDownload, false, "it is downloaded though there is a copy");
    SETTING(bool, saveToCache, true, "what was downloaded is kept");
    SETTING(std::string, fixedCachePath, "", "where in the cache, in place of a name made from the address");

    std::vector<DeveloperCommand> Commands() override;

protected:
    bool RunsOnStart() const override { return loadNow; }
    Routine RunTest() override;
};

/// Downloads a file into the folder "Downloads" of the self-tests, under the name that its server gives it.
class FileDownloaderTest : public SelfTest, public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(std::string, zipFileUrl, "sample.zip", "a web address, or a file in the edition's folder \"web\"");

    /// The file name in a "Content-Disposition" header, without folders.
    static std::optional<std::string> FileNameIn(std::string_view header);

protected:
    Routine RunTest() override;
};

/// Measures in each frame how long it takes to find the visible tiles of the current node. Logs the longest time of
/// each second.
class CubeCellsTracerTester : public Component {
public:
    void OnEnable() override { text = std::make_unique<ProbeText>(GetObject()); }
    void Update() override;
    void OnDisable() override { text.reset(); }

private:
    std::unique_ptr<ProbeText> text;
    double longest = 0, sinceReport = 0;
};

} // namespace lumora
