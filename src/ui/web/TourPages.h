#pragma once

#include <string>
#include <string_view>

namespace lumora {

/// Where pages stand that the player writes itself. No such host exists.
inline constexpr const char* ownPagesAddress = "https://page.lumora.invalid/";

/// What a browser is to open for an address that the open tour names: its files come through SimpleTcpServer. Empty for
/// one that no page may have.
std::string PageAddressOf(std::string_view named);
/// Whether a page with this address lies in the open tour's folder.
bool IsPageOfTour(std::string_view address);
/// The value of the first `src="..."`; empty where there is none.
std::string FrameSourceIn(std::string_view html);

} // namespace lumora
