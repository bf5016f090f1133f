#include "editions/zor/ZOR_Customization.h"

#include "engine/base/KeyValueStore.h"

namespace lumora {

void ZOR_Customization::Awake() { Claim(*this); }
void ZOR_Customization::Start() {}
void ZOR_Customization::LoggedIn() {}
bool ZOR_Customization::LoadOfflineClientData() { return false; }
bool ZOR_Customization::HasOfflineData() { return false; }
void ZOR_Customization::ForgetOfflineData() {}
TexturePtr ZOR_Customization::CustomPicture(std::string_view keyword) const {
    auto found = pictures.find(keyword);
    return found == pictures.end() ? nullptr : found->second;
}

} // namespace lumora
