#pragma once

#include "engine/base/Files.h"
#include "engine/models/TextureData.h"

#include <optional>
#include <vector>

namespace lumora {

/// Keeps the compressed textures of each model on the device, so that its pictures are decoded once only: a folder for
/// each address, with a file for each texture and one that lists them. Nothing here throws. One thread at a time.
class ModelMaterialCache {
public:
    /// Which texture one part of the model has for one of its shader's inputs.
    struct TextureMapping {
        int materialIndex = 0;
        std::string propertyName;
        int blobId = 0;
    };
    struct CachedModelData {
        /// By their blob ids.
        std::vector<TextureData> textures;
        std::vector<TextureMapping> mappings;
    };

    /// `source` stands for the pictures from which they were made. One texture that is not compressed, and none is
    /// kept.
    static void SaveCache(const CachedModelData& data, const std::string& modelUrl, const std::string& source);
    /// None when there is none; one that is broken, or of other pictures, is cleared.
    static std::optional<CachedModelData> LoadCache(const std::string& modelUrl, const std::string& source);
    /// Without an address: all of them, by the main thread.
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
