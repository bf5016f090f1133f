#pragma once

#include "engine/scene/Object.h"
#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

// Components with which the maker of an edition can examine its files. They write to the log, once.

/// Logs the start node of a Pano2VR file.
class TourParser : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(std::string, testXML, "", "a file in the edition's folder");
};

/// A trial run for moving an old content folder: names the places for its first files, and makes those folders. It
/// moves nothing.
class StorageMigration : public Component, public SettingsClass {
public:
    using SettingsClass::SettingsClass;
    void Start() override;

    SETTING(std::string, originalPath, "", "the old folder; none: that on the card");
    SETTING(std::string, targetPath, "", "the new one; none: the program's own");
};

} // namespace lumora
