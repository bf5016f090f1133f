/*
 * Takes a model from its address to uploaded textures and triangles. Run opens the files, lets the
 * reader ask for those it needs, and collects the pictures. A worker then decodes these or finds
 * them in the cache, and the upload comes last. Lost or unreadable pictures become flaws and do
 * not stop the import, while other failures are thrown.
 */
#include "media/models/ModelImport.h"

#include "engine/base/Digests.h"
#include "engine/base/Workers.h"
#include "engine/models/ModelReader.h"
#include "media/models/ModelMaterialCache.h"

namespace lumora {

namespace {

using ModelPictures = std::vector<ModelFiles::Bytes>;

/// Textures are made on a single worker, which leaves the others to the tiles.
std::shared_ptr<Workers::Lane> ModelLane() {
    static auto lane = Workers::NewLane();
    return lane;
}

struct PreparedModel {
    std::shared_ptr<Model> model;
    std::vector<TextureData> textures;
    std::vector<std::string> flaws;
};

// Lists which picture each part uses for which map. A negative index means that the look has no
// such map.
std::vector<ModelMaterialCache::TextureMapping> MappingsOf(const ModelData& data) {
    std::vector<ModelMaterialCache::TextureMapping> mappings;
    for (size_t part = 0; part < data.parts.size(); part++)
        for (size_t map = 0; map < ModelData::mapNames.size(); map++)
            if (int picture = data.looks[data.parts[part].look].maps[map]; picture >= 0)
                mappings.push_back({int(part), ModelData::mapNames[map], picture});
    return mappings;
}

/// The more pictures there are, the smaller they are made: so together they need the same memory.
void DecodePictures(PreparedModel& into, const ModelData& data, const ModelPictures& pictures, bool compress,
                    std::stop_token stop) {
    // 16 pictures of 2048 by 2048 have as many pixels as 64 of 1024 or 256 of 512.
    int largestSide = pictures.size() <= 16 ? 2048 : pictures.size() <= 64 ? 1024 : 512;
    into.textures.resize(pictures.size());
    // The try stands inside the loop, so one broken picture costs only itself. Its texture stays
    // empty but keeps its place, since the mappings refer to pictures by index.
    for (size_t i = 0; i < pictures.size() && !stop.stop_requested(); i++) try {
            // An empty picture is a file that was not found. It is among the missing files
            // already, and needs no second flaw.
            if (!pictures[i]->empty())
                into.textures[i] = TextureData::From(DecodeImage(*pictures[i], largestSide), compress, stop);
            into.textures[i].name = data.pictures[i].name;
        } catch (const std::exception& error) {
            into.flaws.push_back(
                fmt::format("its picture \"{}\" is not shown: {}", data.pictures[i].name, error.what()));
        }
}

PreparedModel PrepareModel(ModelData data, ModelPictures pictures, const std::string& address, bool compress,
                           std::stop_token stop) {
    std::string digests;
    // Digests have a fixed length, so the joined text also tells where one picture ends and the
    // next begins. Changed bytes or a changed order give another source.
    for (auto& picture : pictures) digests += Sha256(*picture);
    std::string source = Sha256(digests);
    PreparedModel prepared;
    // A device that can't take compressed textures decodes the pictures each time.
    auto cached = compress ? ModelMaterialCache::LoadCache(address, source) : std::nullopt;
    // A cached set with another number of pictures would not fit the model's indices, and counts
    // as none.
    if (!cached || cached->textures.size() != pictures.size()) {
        DecodePictures(prepared, data, pictures, compress, stop);
        cached = {std::move(prepared.textures), MappingsOf(data)};
        // After a stop some textures may be undecoded, and must not be kept for the next time.
        if (!stop.stop_requested()) ModelMaterialCache::SaveCache(*cached, address, source);
    }
    prepared.textures = std::move(cached->textures);
    prepared.model = std::make_shared<Model>(data);
    return prepared;
}

} // namespace

Routine ModelImport::Run(Address address) {
    ModelData data;
    ModelPictures pictures;
    co_await files.Open(address);
    co_await ReadTriangles(&data);
    co_await FetchPictures(&data, &pictures);
    // Read before `files` is moved to the worker below, which leaves it empty.
    for (auto& name : files.missing) flaws.push_back(fmt::format("its file \"{}\" is not in its folder", name));

    // The worker gets the files too, and frees them.
    auto prepare = [data = std::move(data), pictures = std::move(pictures), done = std::exchange(files, {}),
                    address = address.Text(), compress = Texture::TakesCompressed()](std::stop_token stop) mutable {
        // Let go before decoding, so that the archive does not take up memory beside the textures.
        // The pictures still needed are held by their own pointers.
        done = {};
        return PrepareModel(std::move(data), std::move(pictures), address, compress, stop);
    };
    auto prepared = co_await Workers::Run(std::move(prepare), ModelLane());
    if (!prepared) throw Failed(prepared.error);
    flaws.insert(flaws.end(), prepared->flaws.begin(), prepared->flaws.end());
    co_await prepared->model->Upload(std::move(prepared->textures));
    // Set only after the upload, so whoever finds a model here can draw it. After a failure it
    // stays empty.
    model = prepared->model;
}

// A conversation with the reader: each answer is either the name of a file it needs or the
// finished data. For a "car.gltf" that names "car.bin", Begin answers "car.bin", and Supply with
// its bytes answers the data.
Routine ModelImport::ReadTriangles(ModelData* data) {
    constexpr int mostFiles = 256;
    // Shared with the jobs, so that a worker still reading keeps it alive when this routine is
    // stopped.
    auto reader = std::make_shared<ModelReader>();
    auto begin = [reader, name = files.mainName, file = files.mainFile](std::stop_token stop) {
        return reader->Begin(name, *file, stop);
    };
    auto answer = co_await Workers::Run(std::move(begin));
    for (int asked = 0; answer && std::holds_alternative<std::string>(*answer); asked++) {
        // 256 files are supplied, and the request for one more ends the import. Otherwise a model
        // could keep it asking without end.
        if (asked == mostFiles) throw Failed(Failure::Kind::TooLarge, "it names too many files");
        ModelFiles::Bytes file;
        co_await files.Fetch(std::get<std::string>(*answer), &file);
        // A missing file is supplied as an empty one, and the reader decides whether it can go on.
        answer = co_await Workers::Run([reader, file](std::stop_token stop) { return reader->Supply(*file, stop); });
    }
    if (!answer) throw Failed(answer.error);
    *data = std::get<ModelData>(std::move(*answer));
}

Routine ModelImport::FetchPictures(ModelData* data, ModelPictures* pictures) {
    for (ModelData::Picture& picture : data->pictures) {
        // Pictures inside the model's file bring their bytes along, and only the others are
        // fetched by name.
        pictures->push_back(std::make_shared<const std::string>(std::move(picture.file)));
        // The pointer into the vector holds during the wait, as nothing is added until Fetch is
        // over.
        if (pictures->back()->empty()) co_await files.Fetch(picture.name, &pictures->back());
    }
}

} // namespace lumora
