#pragma once

#include "engine/net/Address.h"

#include <string>
#include <string_view>

namespace lumora {

/// The address of pages that the player writes itself. There is no such host.
inline constexpr const char* ownPagesAddress = "https://page.lumora.invalid/";

/// The address that a browser must open for one that the open tour names: files of the tour are served by
/// SimpleTcpServer. Empty for an address that pages may not use.
Address PageAddressOf(std::string_view named);
/// Whether a page with this address lies in the open tour's folder.
bool IsPageOfTour(std::string_view address);
/// The value of the first `src="..."`; empty when there is none.
std::string FrameSourceIn(std::string_view html);

} // namespace lumora
