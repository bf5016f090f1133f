#pragma once

#include <string>

namespace lumora {

/// Facts about the program, its device and its user.
struct AppInfo {
    static inline std::string appName, appVersion, appBundleId, appPlatform, appDevice = "None";
    static inline int appVersionCode = 0;
    static inline std::string appComment = "Testing Pano2VR";

    static inline std::string userName, userDeviceModel, userDeviceName, userDeviceOs, userDeviceId;
    static inline std::string userAndroidId, userDeviceSerial;
    static inline bool userDeviceSerialDetermined = false;

    /// The pointer that is in use; empty for none.
    static inline std::string controllerName = "Camera";
    static inline bool isQuitting = false;
    /// Put before a folder's path to make an address.
    static inline const std::string filePrefix = "file://";
    /// The live view's port; 0: off.
    static inline int streamServerPort = 0;
};

} // namespace lumora
