#pragma once

#include "engine/base/Ref.h"

#include <vector>

namespace lumora {

class SkinWebContent;

/// Keeps so many hidden pages of the skin alive as `AppSkinSettings::webViewMaxRetain` says: those hidden last.
class WebViewRetentionPool {
public:
    static void Retain(SkinWebContent& content);
    static void Unretain(const SkinWebContent& content);

private:
    static inline std::vector<Ref<SkinWebContent>> retained;
};

} // namespace lumora
