#pragma once

#include "engine/base/Files.h"
#include "engine/models/TextureData.h"

#include <optional>
#include <vector>

namespace lumora {

/// Keeps the compressed textures of each model on the device, so that its pictures are decoded only once. An address
/// has a folder with a file for each texture and one that lists them. Nothing here throws. One thread at a time.
class ModelMaterialCache {
public:
    /// The texture that a part of the model uses for an input of its shader.
    struct TextureMapping {
        int materialIndex = 0;
        std::string propertyName;
        int blobId = 0;
    };
    struct CachedModelData {
        /// The textures by their blob ids.
        std::vector<TextureData> textures;
        std::vector<TextureMapping> mappings;
    };

    /// `source` identifies the pictures from which the textures were made. If any texture is not compressed, nothing is
    /// kept.
    static void SaveCache(const CachedModelData& data, const std::string& modelUrl, const std::string& source);
    /// Empty when nothing was kept for this address. Files that are damaged, or made from other pictures, are deleted.
    static std::optional<CachedModelData> LoadCache(const std::string& modelUrl, const std::string& source);
    /// Without an address, the textures of all models are deleted; main thread only.
    static void ClearCache(const std::string& modelUrl = {});

    struct CacheStats {
        int totalModels = 0, totalTextures = 0;
        uintmax_t totalSizeBytes = 0;
    };
    static CacheStats GetStats();

    static Path GetCachePath(const std::string& modelUrl);
    static std::string GetStableHash(std::string_view input);
    static std::string SerializeTextureCache(int blobId, const TextureData& texture);
};

} // namespace lumora
