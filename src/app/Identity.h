#pragma once

namespace lumora {

/// Tells AppInfo which program this is and on which device it runs. After the edition has been loaded.
void IdentifyProgram();
/// The same for the user and the device's serial number, which are kept over runs. After this run has been counted:
/// a device that knows no user is at its first one.
void IdentifyUser();

} // namespace lumora
