#include "foundation/storage/PersonalData.h"

#include "LUMO-Skin-Core/SealedText.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "foundation/preferences/Preferences.h"

namespace lumora {

std::string PersonalData::SealForTour(std::string_view value) {
    return preferences.consentDataStorage.Get() ? Seal(value) : SealForViewer(value);
}

bool PersonalData::MayLeave(std::string_view address) {
    if (!HasMark(address) && !HasMark(UnescapeUrl(address))) return true;
    Log::Error("[PersonalData] Refused an address that tells who the viewer is, without their consent");
    return false;
}

} // namespace lumora
