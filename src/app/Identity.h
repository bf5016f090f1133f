#pragma once

namespace lumora {

/// Stores in AppInfo which program this is and on which device it runs. Call this after the edition has been loaded.
void IdentifyProgram();
/// Stores the user and the device's serial number, which are kept over runs. Call this after the run has been counted:
/// a device without a stored user is in its first run.
void IdentifyUser();

} // namespace lumora
