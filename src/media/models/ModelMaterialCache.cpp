#include "media/models/ModelMaterialCache.h"

#include "engine/base/DiscardedFolders.h"
#include "engine/base/Json.h"
#include "engine/base/Log.h"
#include "engine/base/Texts.h"
#include "engine/net/Http.h"
#include "foundation/values/TimeTexts.h"

#include <nlohmann/json.hpp>

namespace lumora {

namespace {

using CachedModelData = ModelMaterialCache::CachedModelData;

constexpr const char *CACHE_FOLDER = "GPUTextureCache", *METADATA_FILE = "cache_metadata.json";
constexpr int CACHE_VERSION = 2, codeOfBC1 = 10, codeOfBC3 = 12;

std::string BlobName(size_t id) { return fmt::format("blob_{}.texcache", id); }

void AppendInteger(std::string& blob, int value) {
    for (int shift = 0; shift < 32; shift += 8) blob += char(value >> shift);
}

struct BlobReader {
    std::string_view rest;

    std::string_view Bytes(size_t count) {
        if (count > rest.size()) throw std::runtime_error("a texture is cut short");
        return std::exchange(rest, rest.substr(count)).substr(0, count);
    }
    uint32_t Byte() { return uint8_t(Bytes(1)[0]); }
    int Integer() {
        uint32_t value = 0;
        for (int shift = 0; shift < 32; shift += 8) value |= Byte() << shift;
        return int(value);
    }
    /// A text begins with its length, seven bits in a byte.
    std::string_view Text() {
        size_t length = 0;
        for (uint32_t shift = 0, byte = 0x80; byte & 0x80 && shift < 35; shift += 7) {
            byte = Byte();
            length |= size_t(byte & 0x7f) << shift;
        }
        return Bytes(length);
    }
};

TextureData DeserializeTextureCache(std::string_view bytes, int blobId) {
    BlobReader read{bytes};
    bool isThatOne = read.Integer() == blobId;
    TextureData texture{.name = std::string(read.Text()), .width = read.Integer(), .height = read.Integer()};
    int code = read.Integer();
    read.Integer();
    texture.format = code == codeOfBC1 ? Texture::Format::BC1 : Texture::Format::BC3;
    texture.hasMipmaps = read.Byte();
    texture.bytes = read.Bytes(size_t(read.Integer()));
    if (!isThatOne || (code != codeOfBC1 && code != codeOfBC3) || !texture.IsWhole())
        throw std::runtime_error("a texture is not what it says");
    return texture;
}

std::string NowWithOffset() {
    WallTime now = Time::Wall();
    auto ticks = std::chrono::duration_cast<std::chrono::nanoseconds>(now.time_since_epoch()).count() / 100;
    return fmt::format("{}.{:07}{}", FormatTime("%Y-%m-%dT%H:%M:%S", now), ticks % 10'000'000,
                       FormatTime("%z", now).insert(3, ":"));
}

std::string MetadataOf(const CachedModelData& data, const std::string& modelUrl, const std::string& source) {
    size_t bytes = 0;
    for (auto& texture : data.textures) bytes += texture.bytes.size();
    Json mappings = Json::array();
    for (auto& [materialIndex, propertyName, blobId] : data.mappings)
        mappings.push_back({{"materialIndex", materialIndex}, {"propertyName", propertyName}, {"blobId", blobId}});
    return WriteJson({{"version", CACHE_VERSION},
                      {"modelUrl", WithoutSecrets(modelUrl)},
                      {"blobCount", data.textures.size()},
                      {"cacheSizeBytes", bytes},
                      {"createdTime", NowWithOffset()},
                      {"mappings", mappings},
                      {"source", source}},
                     true);
}

CachedModelData ReadCacheFolder(const Path& folder, const std::string& source) {
    Json metadata = ParseJson(ReadFile(folder / METADATA_FILE).value_or("")).value_or(Json::object());
    if (metadata.value("version", -1) != CACHE_VERSION)
        throw std::runtime_error("its list is missing, or of another version");
    // The folder's name is not enough: the model at this address may have other pictures by now.
    if (metadata.value("source", "") != source) throw std::runtime_error("the model has other pictures now");
    CachedModelData data;
    int count = metadata.value("blobCount", 0);
    for (int id = 0; id < count; id++)
        data.textures.push_back(DeserializeTextureCache(ReadFile(folder / BlobName(size_t(id))).value_or(""), id));
    for (const Json& entry : metadata.at("mappings")) {
        data.mappings.push_back(
            {entry.value("materialIndex", 0), entry.value("propertyName", ""), entry.value("blobId", 0)});
        if (int id = data.mappings.back().blobId; id < 0 || id >= count)
            throw std::runtime_error("a texture is missing");
    }
    return data;
}

} // namespace

void ModelMaterialCache::SaveCache(const CachedModelData& data, const std::string& modelUrl,
                                   const std::string& source) {
    ClearCache(modelUrl);
    if (data.textures.empty() || !std::ranges::all_of(data.textures, &TextureData::IsCompressed)) return;
    Path folder = GetCachePath(modelUrl);
    Failure error;
    bool written = true;
    for (size_t id = 0; written && id < data.textures.size(); id++)
        written = WriteFile(folder / BlobName(id), SerializeTextureCache(int(id), data.textures[id]), &error);
    // The list is written last: without it the folder does not count as complete.
    if (written && WriteFile(folder / METADATA_FILE, MetadataOf(data, modelUrl, source), &error))
        return Log::Info("[ModelMaterialCache] Saved {} textures of {}", data.textures.size(),
                         WithoutSecrets(modelUrl));
    Log::Info("[ModelMaterialCache] Failed writing cache, clearing partial: {}", error);
    ClearCache(modelUrl);
}

std::optional<CachedModelData> ModelMaterialCache::LoadCache(const std::string& modelUrl,
                                                             const std::string& source) try {
    if (!std::filesystem::exists(GetCachePath(modelUrl))) return {};
    CachedModelData data = ReadCacheFolder(GetCachePath(modelUrl), source);
    Log::Info("[ModelMaterialCache] Loaded {} textures of {}", data.textures.size(), WithoutSecrets(modelUrl));
    return data;
} catch (const std::exception& error) {
    Log::Warning("[ModelMaterialCache] Discarding the cache of {}: {}", WithoutSecrets(modelUrl), error.what());
    ClearCache(modelUrl);
    return {};
}

void ModelMaterialCache::ClearCache(const std::string& modelUrl) {
    std::error_code error;
    std::string problem;
    if (modelUrl.empty())
        problem = DiscardedFolders::Discard(Folders::Data() / CACHE_FOLDER);
    else if (std::filesystem::remove_all(GetCachePath(modelUrl), error); error)
        problem = error.message();
    if (!problem.empty()) Log::Error("[ModelMaterialCache] Error clearing cache: {}", problem);
}

ModelMaterialCache::CacheStats ModelMaterialCache::GetStats() {
    CacheStats stats;
    std::error_code ignored;
    for (auto& model : std::filesystem::directory_iterator(Folders::Data() / CACHE_FOLDER, ignored)) {
        stats.totalModels++;
        for (auto& file : std::filesystem::directory_iterator(model, ignored)) {
            if (file.path().extension() != ".texcache") continue;
            stats.totalTextures++;
            stats.totalSizeBytes += file.file_size(ignored);
        }
    }
    return stats;
}

Path ModelMaterialCache::GetCachePath(const std::string& modelUrl) {
    return Folders::Data() / CACHE_FOLDER / GetStableHash(modelUrl);
}

std::string ModelMaterialCache::GetStableHash(std::string_view input) {
    uint32_t hash = 23;
    for (char16_t unit : ToUtf16(input)) hash = hash * 31 + unit;
    return fmt::format("{:08X}", int32_t(hash) < 0 ? 0 - hash : hash);
}

std::string ModelMaterialCache::SerializeTextureCache(int blobId, const TextureData& texture) {
    std::string blob;
    AppendInteger(blob, blobId);
    size_t length = texture.name.size();
    for (; length >= 0x80; length >>= 7) blob += char(length | 0x80);
    blob += char(length) + texture.name;
    // The last value is a number by which a graphics library names the format.
    for (int value : {texture.width, texture.height, texture.format == Texture::Format::BC1 ? codeOfBC1 : codeOfBC3, 0})
        AppendInteger(blob, value);
    blob += char(texture.hasMipmaps);
    AppendInteger(blob, int(texture.bytes.size()));
    return blob += texture.bytes;
}

} // namespace lumora
