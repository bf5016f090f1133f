#pragma once

#include "engine/net/Http.h"
#include "engine/scene/Routine.h"

#include <functional>
#include <string_view>

namespace lumora {

// Which file of a folder is its tour. Everybody who is given a folder or a web page asks here.

/// The roots of the XML files that are tours.
inline constexpr std::string_view tourRoots[] = {"tour", "panorama", "krpano"};
/// Whether an information file may name this as its tour: any file beside it, and nothing elsewhere.
bool IsPlainName(std::string_view name);

/// The tour's XML file directly in this folder; empty when it holds no tour. Any thread.
Path TourFileIn(const Path& folder);

struct FoundTourFile {
    /// Empty when there is none. With a failure that may pass, nobody knows yet whether it is there.
    Address address;
    /// The file as it has come, or the reason why it hasn't.
    HttpResponse answer;
};
/// Finds the tour in a folder or behind a web page, here or on the web. `fetch` asks for each file that may tell.
Routine FindTourFile(Address place, std::function<Pending<HttpResponse>(Address)> fetch, FoundTourFile& found);

} // namespace lumora
