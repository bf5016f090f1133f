#pragma once

#include "content/ZipManager.h"
#include "editions/workshop/DeveloperCommands.h"
#include "editions/workshop/SelfTest.h"
#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

/// Tests packing and unpacking, and that a damaged archive is refused. Paths may have any form of a local address.
class ZipTest : public SelfTest, public SettingsClass, public DeveloperCommands {
public:
    using SettingsClass::SettingsClass;
    void Awake() override;

    SETTING(std::string, folderToCompress, "", "none: the edition's own folder \"web\"");
    SETTING(std::string, targetZipFile, "", "the archive that is made of it; none: one among what may be deleted");
    SETTING(std::string, fileToDecompress, "", "the archive that is unpacked; none: the one that was made");
    SETTING(std::string, targetFolder, "", "where to; none: a folder among what may be deleted");

    std::vector<DeveloperCommand> Commands() override;
    /// Packs an archive, then unpacks it.
    Routine RoundTrip();
    /// Unpacks a copy with one wrong byte. This must fail.
    Routine ExtractCorrupt();
    /// Measures unpacking with and without checksums.
    Routine Benchmark();

protected:
    Routine RunTest() override;

private:
    /// The jobs of the last run.
    ZipJob zipTest, unzipTest;
};

} // namespace lumora
