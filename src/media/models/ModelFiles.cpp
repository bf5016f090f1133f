/*
 * Fetches a model's main file and, on request, the files it names. Open must finish first: it
 * either keeps a plain file or unpacks a zip into memory and picks the model in it. After that,
 * Fetch answers from the archive if there is one, and otherwise from the address of the main
 * file's folder. File sizes are limited at each step.
 */
#include "media/models/ModelFiles.h"

#include "LUMO-Zip/ZipArchive.h"
#include "engine/base/Digests.h"
#include "engine/base/Event.h"
#include "engine/base/Texts.h"
#include "engine/base/Workers.h"
#include "engine/net/Http.h"

namespace lumora {

namespace {

constexpr size_t largestModelFile = 256 << 20, mostBytesOfModel = 512 << 20;

HttpRequest RequestFor(Address address) { return {.address = std::move(address), .largestBody = largestModelFile}; }

/// Files often name their pictures by a path on their maker's computer: when a name leads out of the folder, only its
/// last part is used.
std::string NameWithinFolder(const std::string& name) {
    // Unescaped before it is normalised, so that an escaped ".." counts as well. "a/../../b.png"
    // becomes "../b.png", which leads out and leaves "b.png".
    Path path = Path(Replace(Replace(UnescapeUrl(name), "\\", "/"), std::string(1, '\0'), "")).lexically_normal();
    // The colon catches drive letters: "C:\art\wood.png" becomes "wood.png".
    bool leaves = path.is_absolute() || path.string().starts_with("..") || path.string().find(':') != std::string::npos;
    std::string within = leaves ? path.filename() : path;
    // A name such as "../.." still ends in "..", and is treated as no name at all.
    return within == ".." ? "" : within;
}

std::string EscapedPath(const std::string& path) {
    // Escaped piece by piece, so the slashes stay and a "#" in a name does not cut the address
    // short.
    auto names = Split(path, "/");
    for (auto& name : names) name = EscapeUrl(name);
    return Join(names, "/");
}

} // namespace

Routine ModelFiles::Open(Address address) {
    ownAddress = std::move(address);
    if (!ownAddress) throw Failed(Failure::Kind::OutsideFolder);
    HttpResponse response = co_await Http::Send(RequestFor(ownAddress));
    if (!response.Ok()) throw Failed(response.error);
    mainFile = std::make_shared<const std::string>(std::move(response.body));
    mainName = UnescapeUrl(ownAddress.Name());
    // "car.glb?v=2" becomes "car.glb", whose ending tells the format. Without either sign the size
    // stays as it is.
    if (ownAddress.OnWeb()) mainName.resize(std::min(mainName.size(), mainName.find_first_of("?#")));
    if (!EndsWithIgnoringCase(mainName, ".zip")) co_return;

    // The zip's bytes move to the worker. `mainFile` is empty until FindModelInArchive sets it
    // again.
    auto unpacked = co_await Workers::Run([zip = std::move(mainFile)](std::stop_token) { return Unpack(*zip); });
    if (!unpacked) throw Failed(unpacked.error);
    archive = std::move(*unpacked);
    FindModelInArchive();
}

ModelFiles::Archive ModelFiles::Unpack(const std::string& zip) {
    // The random name keeps imports that run at the same time apart.
    Path file = Folders::Cache() / fmt::format("model-{}.zip", Md5(RandomBytes(8)));
    // Declared before `packed`, so it ends after it: the archive is closed before its file is
    // removed, also when something throws.
    Subscription tidying([&] {
        std::error_code ignored;
        std::filesystem::remove(file, ignored);
    });
    if (Failure error; !WriteFile(file, zip, &error)) throw Failed(error);
    ZipArchive packed(file);
    // Asked before the first entry is read, so that too large an archive does not fill the memory.
    if (packed.UnpackedSize() > mostBytesOfModel) throw Failed(Failure::Kind::TooLarge);
    Archive files;
    std::vector<char> buffer(1 << 16);
    for (const ZipEntry& entry : packed.Entries()) {
        // macOS puts companions such as "__MACOSX/._car.glb" into its zips, which would pass for
        // models by their ending.
        if (entry.isFolder || entry.name.starts_with("__MACOSX/")) continue;
        std::string bytes;
        packed.Read(entry, buffer, true, [&](std::string_view piece) { bytes += piece; });
        // Names that differ only in case become one, and the later entry stays. Fetch lowers its
        // names to match.
        files[LowerAscii(entry.name)] = std::make_shared<const std::string>(std::move(bytes));
    }
    return files;
}

/// When the archive holds a model in several formats, the one with the most information about its looks is taken.
void ModelFiles::FindModelInArchive() {
    for (const char* ending : {".glb", ".gltf", ".fbx", ".dae", ".obj", ".3mf", ".ply", ".stl"})
        for (auto& [name, file] : archive) {
            if (!name.ends_with(ending)) continue;
            // "cars/red.glb" gives the folder "cars/" and the name "red.glb". Without a slash,
            // npos + 1 is 0 and the folder is empty.
            folder = name.substr(0, name.rfind('/') + 1);
            mainName = name.substr(folder.size());
            mainFile = file;
            return;
        }
    throw Failed(Failure::Kind::UnknownKind, "the archive holds no model");
}

ModelFiles::Bytes ModelFiles::FindInArchive(const std::string& name) const {
    if (auto found = archive.find(folder + name); found != archive.end()) return found->second;
    // Pictures often lie in another folder than the model says, so a file with the same last name
    // will do.
    for (auto& [other, file] : archive)
        if (Path(other).filename() == Path(name).filename()) return file;
    return nullptr;
}

Routine ModelFiles::Fetch(std::string name, Bytes* file) {
    std::string within = NameWithinFolder(name);
    *file = FindInArchive(LowerAscii(within));
    if (archive.empty() && !within.empty()) {
        HttpResponse response = co_await Http::Send(RequestFor(ownAddress.Named(EscapedPath(within))));
        // Counts all files fetched for this model, besides its own: with three of 200 MB, the
        // third ends the import.
        if ((fetchedBytes += response.body.size()) > mostBytesOfModel) throw Failed(Failure::Kind::TooLarge);
        if (response.Ok()) *file = std::make_shared<const std::string>(std::move(response.body));
    }
    if (*file) co_return;
    *file = std::make_shared<const std::string>();
    // A file that is asked for several times is listed once.
    if (std::ranges::find(missing, within) == missing.end()) missing.push_back(within);
}

} // namespace lumora
