#include "foundation/ports/SplashMessage.h"

#include "engine/base/KeyValueStore.h"

namespace lumora {

void SplashMessage::Set(const std::string& text) {
    if (text.empty())
        KeyValueStore::Get().Remove("SplashMessage");
    else
        KeyValueStore::Get().SetText("SplashMessage", text);
    onChanged(text);
}

} // namespace lumora
