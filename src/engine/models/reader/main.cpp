// Reads one model for the player that has started this program, and ends. The libraries for these formats trust their
// files: here a crash, an endless loop or a claim of gigabytes costs that model and nothing else. The program opens no
// file itself.
#include "engine/models/ReaderWire.h"
#include "engine/models/reader/PlainGltf.h"
#include "engine/models/reader/SceneFlattener.h"

#include <assimp/BaseImporter.h>
#include <assimp/Importer.hpp>
#include <assimp/MemoryIOWrapper.h>
#include <assimp/importerdesc.h>
#include <assimp/postprocess.h>

#include <csignal>
#include <fstream>
#include <map>
#include <sstream>
#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>
#include <utility>
#include <zip.h>

using namespace lumora;

namespace {

/// The line to the player is the standard input, both ways.
class PlayerWire : public ReaderWire {
    void Write(const char* bytes, size_t count) override { Move(write, bytes, count); }
    void Read(char* bytes, size_t count) override { Move(read, bytes, count); }
    static void Move(auto call, auto* bytes, size_t count) {
        for (ssize_t moved = 0; count > 0; bytes += moved, count -= size_t(moved))
            if ((moved = call(STDIN_FILENO, bytes, count)) <= 0) _exit(1);
    }
};

/// The library takes ".5" in an OBJ file for no number, and then lacks that corner.
std::string WithLeadingZeros(const std::string& file) {
    std::string mended;
    bool listsNumbers = file.starts_with('v');
    char before = 0;
    for (char letter : file) {
        if (before == '\n') listsNumbers = letter == 'v';
        if (listsNumbers && letter == '.' && (before == ' ' || before == '\t')) mended += '0';
        mended += before = letter;
    }
    return mended;
}

/// A PLY file may claim more elements than it holds. The library makes up the missing ones, and then works on them for
/// minutes.
void RefuseFalseCounts(const std::string& ply) {
    std::istringstream header(ply.substr(0, ply.find("end_header")));
    double rows = 0;
    for (std::string line, word, name; std::getline(header, line);) {
        std::istringstream words(line);
        double count = 0;
        if (words >> word >> name >> count && word == "element") rows += count;
    }
    if (rows > double(ply.size())) throw Failed(Failure::Kind::Damaged, "it claims more than it holds");
}

/// The length of a 3MF file's unit in metres. The library reads only the numbers.
float UnitOf3mf(const std::string& file) {
    zip_source_t* bytes = zip_source_buffer_create(file.data(), file.size(), 0, nullptr);
    zip_t* archive = bytes ? zip_open_from_source(bytes, ZIP_RDONLY, nullptr) : nullptr;
    std::string start(4096, ' ');
    for (zip_int64_t i = 0; archive && i < zip_get_num_entries(archive, 0); i++) {
        const char* name = zip_get_name(archive, zip_uint64_t(i), 0);
        if (!name || !std::string_view(name).ends_with(".model")) continue;
        if (zip_file_t* model = zip_fopen_index(archive, zip_uint64_t(i), 0)) {
            zip_fread(model, start.data(), start.size());
            zip_fclose(model);
        }
        break;
    }
    if (archive) zip_discard(archive);
    for (auto [unit, metres] :
         {std::pair("micron", 1e-6f), {"centimeter", 0.01f}, {"inch", 0.0254f}, {"foot", 0.3048f}, {"meter", 1.0f}})
        if (start.find(std::string(" unit=\"") + unit + '"') != start.npos) return metres;
    return 0.001f;
}

/// Every file comes from the player, who decides what may be read. An empty file counts as missing.
class PlayerFiles : public Assimp::IOSystem {
public:
    PlayerFiles(PlayerWire& wire, const std::string& name) : wire(wire) {
        std::string& file = files[name] = wire.Receive<std::string>();
        std::string ending = Assimp::BaseImporter::GetExtension(name);
        if (ending == "obj") file = WithLeadingZeros(file);
        if (ending == "ply") RefuseFalseCounts(file);
        if (ending == "3mf") unit = UnitOf3mf(file);
        if (ending == "gltf" || ending == "glb") {
            PlainGltf plain(
                std::move(file), [this](auto& other) -> auto& { return Get(other); });
            file = std::move(plain.file);
            files[PlainGltf::numbersName] = std::move(plain.numbers);
        }
    }

    bool Exists(const char* name) const override { return !Get(name).empty(); }
    char getOsSeparator() const override { return '/'; }
    Assimp::IOStream* Open(const char* name, const char*) override {
        const std::string& file = Get(name);
        if (file.empty()) return nullptr;
        return new Assimp::MemoryIOStream(reinterpret_cast<const uint8_t*>(file.data()), file.size());
    }
    void Close(Assimp::IOStream* stream) override { delete stream; }

    /// In metres, where the library doesn't know it.
    float unit = 1;

private:
    const std::string& Get(std::string name) const {
        if (name.starts_with("./")) name.erase(0, 2);
        auto [entry, isNew] = files.try_emplace(name);
        if (isNew) {
            wire.Send(ReaderWire::ReaderSays::NeedsFile, name);
            entry->second = wire.Receive<std::string>();
        }
        return entry->second;
    }

    PlayerWire& wire;
    mutable std::map<std::string, std::string> files;
};

void LimitThisProcess() {
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    // When the machine runs out of memory, the system ends this process first.
    std::ofstream("/proc/self/oom_score_adj") << 1000;
    for (auto [what, most] : {std::pair(RLIMIT_AS, rlim_t(3) << 30), {RLIMIT_CPU, 90}, {RLIMIT_CORE, 0}}) {
        rlimit limit{most, most};
        setrlimit(what, &limit);
    }
}

/// Without this, the library would try all its fifty formats on a file that is not what its name says.
void KeepOnlyOurFormats(Assimp::Importer& importer) {
    std::set<Assimp::BaseImporter*> ours;
    for (const char* ending : {"fbx", "obj", "stl", "ply", "3mf", "dae"}) ours.insert(importer.GetImporter(ending));
    for (size_t i = importer.GetImporterCount(); i-- > 0;) {
        bool isGltf = std::string_view(importer.GetImporterInfo(i)->mFileExtensions).find("gltf") != std::string::npos;
        if (!isGltf && !ours.contains(importer.GetImporter(i))) importer.UnregisterLoader(importer.GetImporter(i));
    }
}

/// The library smooths edges up to an angle, but gives a corner only one normal, and in some formats the sides of an
/// edge share their corners. So each side gets its own.
void SplitCorners(aiMesh& mesh) {
    std::vector<unsigned> corners;
    for (const aiFace& face : std::span(mesh.mFaces, mesh.mNumFaces))
        corners.insert(corners.end(), face.mIndices, face.mIndices + face.mNumIndices);
    if (mesh.HasNormals() || corners.size() <= mesh.mNumVertices || std::ranges::max(corners) >= mesh.mNumVertices)
        return;
    auto split = [&](auto*& values) {
        if (!values) return;
        auto* own = new std::remove_reference_t<decltype(*values)>[corners.size()];
        for (size_t i = 0; i < corners.size(); i++) own[i] = values[corners[i]];
        delete[] std::exchange(values, own);
    };
    split(mesh.mVertices);
    for (auto& colours : mesh.mColors) split(colours);
    for (auto& places : mesh.mTextureCoords) split(places);
    mesh.mNumVertices = 0;
    for (const aiFace& face : std::span(mesh.mFaces, mesh.mNumFaces))
        for (unsigned& corner : std::span(face.mIndices, face.mNumIndices)) corner = mesh.mNumVertices++;
}

/// Why the library has given up.
Failure ReasonOf(const Assimp::Importer& importer) {
    try {
        if (importer.GetException()) std::rethrow_exception(importer.GetException());
    } catch (const std::bad_alloc&) {
        return {Failure::Kind::TooLarge};
    } catch (...) {
    }
    return {Failure::Kind::Damaged, importer.GetErrorString()};
}

ModelData ReadModel(PlayerWire& wire) {
    unsigned steps =
        aiProcess_ValidateDataStructure | aiProcess_Triangulate | aiProcess_TransformUVCoords | aiProcess_GlobalScale;
    auto name = wire.Receive<std::string>();
    std::string ending = Assimp::BaseImporter::GetExtension(name);
    bool isGltf = ending == "gltf" || ending == "glb";
    Assimp::Importer importer;
    KeepOnlyOurFormats(importer);
    auto* files = new PlayerFiles(wire, name);
    importer.SetIOHandler(files);
    importer.SetPropertyFloat(AI_CONFIG_PP_GSN_MAX_SMOOTHING_ANGLE, 60);
    importer.SetPropertyBool(AI_CONFIG_IMPORT_NO_SKELETON_MESHES, true);
    const aiScene* scene = importer.ReadFile(name, 0);
    if (scene) SceneFlattener::RefuseHuge(*scene);
    if (scene && scene->mRootNode && files->unit != 1) {
        aiMatrix4x4 smaller;
        aiMatrix4x4::Scaling(aiVector3D(files->unit), smaller);
        scene->mRootNode->mTransformation = smaller * scene->mRootNode->mTransformation;
    }
    // Where a glTF file has no normals, its sides are flat: the shader finds out where they face.
    if (scene && !isGltf) {
        for (aiMesh* mesh : std::span(scene->mMeshes, scene->mNumMeshes)) SplitCorners(*mesh);
        steps |= aiProcess_GenSmoothNormals;
    }
    if (scene) scene = importer.ApplyPostProcessing(steps);
    if (!scene) throw Failed(ReasonOf(importer));
    return SceneFlattener(*scene, isGltf).Flatten();
}

} // namespace

int main() {
    LimitThisProcess();
    PlayerWire wire;
    try {
        wire.Send(ReaderWire::ReaderSays::Model, ReadModel(wire));
    } catch (const std::exception& error) {
        Failure failure = FailureOf(error);
        if (dynamic_cast<const std::bad_alloc*>(&error)) failure = {Failure::Kind::TooLarge};
        wire.Send(ReaderWire::ReaderSays::Failure, failure.kind, failure.detail);
    }
}
