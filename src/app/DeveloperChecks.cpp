#include "app/DeveloperChecks.h"

#include "engine/base/Files.h"
#include "engine/base/Log.h"
#include "engine/base/Xml.h"
#include "foundation/edition/Customization.h"
#include "foundation/storage/StorageManager.h"

namespace lumora {

void TourParser::Start() {
    if (testXML.empty()) return;
    XmlResult xml = ParseXml(ReadFile(Customization::Get().File(testXML)).value_or(""));
    if (!xml) return Log::Error("[TourParser Start] {} is no XML file", testXML);
    Log::Info("[TourParser Start] Start node: {}", xml.Root().attribute("start").value());
}

void StorageMigration::Start() {
    constexpr int mostFiles = 11;
    Path from = originalPath.empty() ? StorageManager::externalStoragePath : originalPath;
    Path to = targetPath.empty() ? Folders::Data() : Path(targetPath);
    if (from.empty()) return;
    std::error_code problem;
    std::filesystem::recursive_directory_iterator entry(from, problem), end;
    for (int files = 0; !problem && entry != end && files < mostFiles; entry.increment(problem)) {
        if (!entry->is_regular_file(problem)) continue;
        Path folder = (to / entry->path().lexically_relative(from)).parent_path();
        std::filesystem::create_directories(folder, problem);
        if (problem) break;
        Log::Info("[StorageMigration] {} would go to {}", entry->path().string(), folder.string());
        files++;
    }
    if (problem) Log::Error("[StorageMigration] {}: {}", from.string(), problem.message());
}

} // namespace lumora
