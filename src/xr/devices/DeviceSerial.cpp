/*
 * Settles which serial AppInfo shows, and keeps it under "StoredSerial" for the next run. Begin
 * either settles at once or shows the stored serial, marked as not determined, until Settle gets
 * the service's answer.
 */
#include "xr/devices/DeviceSerial.h"

#include "engine/base/KeyValueStore.h"
#include "engine/base/Texts.h"
#include "engine/xr/DeviceServices.h"
#include "foundation/ports/AppInfo.h"
#include "xr/devices/PicoDeviceManager.h"

namespace lumora {

void DeviceSerial::Begin() {
    if (!PicoDeviceManager::Wanted()) return Settle({});
    AppInfo::userDeviceSerial = KeyValueStore::Get().GetText("StoredSerial").value_or("");
    AppInfo::userDeviceSerialDetermined = false;
}

void DeviceSerial::Settle(const std::string& equipmentSerial) {
    AppInfo::userDeviceSerial =
        equipmentSerial.empty() ? Choose(DeviceServices::Get().BuildSerial(), AppInfo::userDeviceId) : equipmentSerial;
    AppInfo::userDeviceSerialDetermined = true;
    KeyValueStore::Get().SetText("StoredSerial", AppInfo::userDeviceSerial);
}

std::string DeviceSerial::Choose(std::string serial, const std::string& deviceId) {
    constexpr size_t shortest = 8, longest = 14;
    // An id of "n/a" cannot replace a short or unknown serial, only an empty one: "1234567" has 7
    // characters, below 8, and stays with "n/a" but gives way to a real id.
    bool saysNothing = ContainsIgnoringCase(serial, "unknown") || serial.size() < shortest;
    if (serial.empty() || (saysNothing && deviceId != "n/a")) serial = deviceId;
    // Serials of this maker differ only at their ends, so they are never cut.
    return serial.starts_with("PA") ? serial : serial.substr(0, longest);
}

} // namespace lumora
