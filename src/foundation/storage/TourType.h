#pragma once

namespace lumora {

/// Where a tour's address points.
enum class TourType { Online, Storage, Resource, StreamingAsset, AssetBundle };

} // namespace lumora
