/*
 * Sets how devices find a guide's station and how closely they then keep to it. Addresses and the
 * search interval serve the finding; the sync values set how often playing times are reported and
 * how large a difference is put up with.
 */
#pragma once

#include "foundation/edition/SettingsClass.h"

#include <string>

namespace lumora {

/// How guided sessions begin and keep together. Whether there are any is decided in AppSettings.
class AppSessionSettings : public SettingsClass {
public:
    using SettingsClass::SettingsClass;

    SETTING(bool, nameMakesGuide, false, "whoever joins as \"guide\" or \"guida\" may lead the others");
    SETTING(std::string, broadcastAddress, "", "where players look for a station; empty: in the whole local network");
    SETTING(float, searchInterval, 3, "seconds from one look for a station to the next");
    SETTING(std::string, publicAddressUrl, "",
            "a web service that tells a device its public address, as {\"ip\": \"...\"}; empty: none is asked");
    SETTING(bool, syncCamera, false, "the view follows that of another device, so that dragging does nothing");
    SETTING(float, syncVideoInterval, 1, "seconds from one report of a film's or sound's time to the next");
    // At 0.5, a film that is 0.3 seconds off is within bounds, and one that is 0.8 seconds off is
    // not.
    SETTING(float, syncVideoThreshold, 0.5f, "seconds by which a film may differ");
    SETTING(float, syncAudioThreshold, 0.5f, "seconds by which a sound may differ");
};

} // namespace lumora
