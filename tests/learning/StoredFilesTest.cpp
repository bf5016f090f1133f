#include "learning/heatmaps/HeatmapData.h"
#include "learning/quiz/QuizSnapshot.h"
#include "learning/records/Statement.h"
#include "support/TestPaths.h"

#include <gtest/gtest.h>

namespace lumora {
namespace {

Json Rewritten(const Json& launch) {
    Cmi5Launch read = Cmi5Launch::Read(launch);
    read.ReadLaunchData(launch);
    Json written = read.ToJson();
    written["id"] = launch.value("id", ""); // each reading of a platform's answer makes a new one
    return written;
}

/// One file of each kind that players keep. These files lie on people's disks, so they are never changed: a new kind
/// gets a new file.
TEST(StoredFiles, AreReadWithoutALossAlsoWhereTheyAreOlderThanAMember) {
    struct Kind {
        const char* file;
        Json (*rewrite)(const Json&);
        std::set<std::string> needed;
    };
    const Kind kinds[] = {
        {"quiz.json", [](auto& json) { return Json::parse(QuizSnapshot::FromJson(json.dump()).value().ToJson()); }},
        {"heatmap.json", [](auto& json) { return HeatmapData::FromJson(json, "key").ToJson(); }},
        {"learning-record.json", [](auto& json) { return Statement::Load(json).Store(); }, {"verb", "launch"}},
        {"learning-launch.json",
         Rewritten,
         {"endpoint", "auth-token", "registration", "activityId", "actor", "contextTemplate"}}};
    for (auto& [file, rewrite, needed] : kinds) {
        const Json stored = Json::parse(ReadFile(Path(TestPaths::data) / "stored" / file).value());
        for (const Json& change : Json::diff(stored, rewrite(stored))) EXPECT_EQ(change["op"], "add") << file << change;
        for (auto& [name, value] : stored.items()) {
            Json older = stored;
            older.erase(name);
            if (!needed.contains(name)) EXPECT_NO_THROW(rewrite(older)) << file << name;
        }
    }
}

} // namespace
} // namespace lumora
