/*
 * Keeps statements in files until a platform has answered for them, and remembers for each course
 * which keys were already told. Awake reads what earlier runs left, and Opened takes it over and
 * closes the launches that are still open. Begin then makes a launch current, Tell and Foresee add
 * statements to it, and End closes it. The outbox asks RequestFor for the request of a waiting
 * statement and hands the answer to Judge. The files, the course records and the stored launches
 * must agree, so the order of their changes matters throughout.
 */
#include "learning/records/StatementQueue.h"

#include "engine/base/Log.h"
#include "engine/base/Random.h"
#include "engine/base/SecretStore.h"
#include "foundation/storage/StorageManager.h"

namespace lumora {

namespace {

constexpr std::string_view launchesKey = "LearningLaunches";

int64_t MillisecondsNow() { return Time::Wall().time_since_epoch() / std::chrono::milliseconds(1); }

// A missing file gives an empty course. Times of 0 are kept, as they mark refused statements.
std::map<std::string, int64_t> ReadCourse(const Path& folder, const std::string& key) {
    std::map<std::string, int64_t> course;
    Json stored = ParseJson(ReadFile(folder / (key + ".json")).value_or("")).value_or(Json::object());
    for (auto& [statement, time] : stored.items())
        if (time.is_number_integer()) course[statement] = time;
    return course;
}

std::map<std::string, Cmi5Launch> ReadLaunches() {
    std::map<std::string, Cmi5Launch> launches;
    auto read = [&launches](const Json& stored) {
        Cmi5Launch launch = Cmi5Launch::Read(stored);
        launch.ReadLaunchData(stored);
        Fill(stored, "id", launch.id);
        Fill(stored, "expired", launch.expired);
        launches[launch.id] = launch;
    };
    for (const Json& stored : ParseJson(SecretStore::Get(launchesKey).value_or("")).value_or(Json::array()))
        Guarded("StatementQueue.ReadLaunches", [&] { read(stored); });
    return launches;
}

} // namespace

void StatementQueue::Awake() {
    Path records = Path(StorageManager::configPath) / "LearningRecords";
    coursesFolder = records / "Courses";
    // The reader captures the shared Earlier and a copy of the path, not the queue itself, so it
    // leaves the queue's own maps alone until Opened moves the results in.
    Open(records, [earlier = earlier, folder = coursesFolder] {
        earlier->launches = ReadLaunches();
        for (auto& [id, launch] : earlier->launches)
            earlier->courses[launch.CourseKey()] = ReadCourse(folder, launch.CourseKey());
    });
}

void StatementQueue::Opened() {
    launches = std::move(earlier->launches);
    // StoreLaunches keeps stored launches with unknown ids as those of another player. Without
    // this line, a launch from an earlier run would stay in the store after it was forgotten.
    for (auto& [id, launch] : launches) ownLaunches.insert(id);
    courses = std::move(earlier->courses);
    ready = true;
    // The program may have ended between writing a statement and noting it for its launch.
    for (const Letter& letter : letters)
        if (auto launch = launches.find(letter.content->value("launch", ""));
            launch != launches.end() && !letter.content->value("held", false))
            Guarded("StatementQueue.Opened", [&] { Note(launch->second, Statement::Load(*letter.content)); });
    // Close can erase from launches, hence the copy. The real end is unknown, so the latest known
    // time stands for it: begun at 1000 and last heard of at 61000 gives a duration of 60 seconds,
    // without the time the program was off.
    for (auto& [id, launch] : std::map(launches)) Close(launch, LatestTime(launch));
}

Routine StatementQueue::Begin(Cmi5Launch launch) {
    co_await Until([this] { return ready; });
    std::string key = launch.CourseKey();
    auto course =
        co_await Workers::Run([key, folder = coursesFolder](std::stop_token) { return ReadCourse(folder, key); });
    // Opened brings only the courses of launches that were left over, so this course may be known
    // from its file alone. Where both have a key, merge keeps the time in memory.
    if (course) courses[key].merge(*course);
    // What the platform has refused is told again with a new code.
    std::erase_if(courses[key], [](auto& told) { return told.second == 0; });
    End();
    current = launch.id;
    ownLaunches.insert(current);
    launches[current] = std::move(launch);
    // The launch is handed to the disk before any of its statements, because RequestFor can send
    // nothing for a launch it doesn't know.
    StoreLaunches();
    for (auto& [id, other] : std::map(launches))
        if (other.expired && other.CourseKey() == key && Current()->launchMode == "Normal") TakeOver(id);
    TryNow();
}

const Cmi5Launch* StatementQueue::Current() const {
    auto found = launches.find(current);
    return found == launches.end() ? nullptr : &found->second;
}

// A refused statement, with the time 0, still counts as known, so it isn't repeated until Begin
// removes its key.
bool StatementQueue::Knows(const Cmi5Launch& launch, const std::string& key) const {
    auto course = courses.find(launch.CourseKey());
    return course != courses.end() && course->second.contains(key);
}

int64_t StatementQueue::LatestTime(const Cmi5Launch& launch) {
    int64_t latest = 0;
    for (auto& [key, time] : courses[launch.CourseKey()]) latest = std::max(latest, time);
    return latest;
}

bool StatementQueue::MayTell(const Cmi5Launch& launch, const Statement& statement) const {
    if (launch.launchMode != "Normal" || Knows(launch, statement.Key())) return false;
    // There is only one verdict in a session, and none in a course after "passed".
    return !statement.IsVerdict() || !(Knows(launch, "passed") || Knows(launch, launch.id + "/failed"));
}

void StatementQueue::Tell(Statement statement) {
    const Cmi5Launch* launch = Current();
    if (!launch) return;
    // This goes past MayTell, so a launch in another mode than "Normal" is still opened, though
    // MayTell then rejects the statement itself.
    if (!Initialized()) Put(*launch, Statement::Initialized(), MillisecondsNow());
    statement.launchId = current;
    if (MayTell(*launch, statement)) Put(*launch, std::move(statement), MillisecondsNow());
}

void StatementQueue::Foresee(std::vector<Statement> statements) {
    if (!Current()) return;
    // The old statements are listed before the new ones are added, and withdrawn only after that.
    // A crash in between leaves both sets, from which Close picks the last; the reverse order
    // could leave none.
    auto before = Foreseen(current);
    for (Statement& statement : statements) {
        statement.launchId = current;
        statement.held = true;
        if (MayTell(*Current(), statement)) Add(statement.Store());
    }
    for (auto& [statement, file] : before) Withdraw(file);
}

std::vector<std::pair<Statement, Path>> StatementQueue::Foreseen(const std::string& launchId) const {
    std::vector<std::pair<Statement, Path>> found;
    for (const Letter& letter : letters)
        if (letter.content->value("held", false) && letter.content->value("launch", "") == launchId)
            found.emplace_back(Statement::Load(*letter.content), letter.file);
    return found;
}

size_t StatementQueue::Waiting() const {
    return size_t(std::ranges::count_if(letters, [](auto& letter) { return !letter.content->value("held", false); }));
}

void StatementQueue::Put(const Cmi5Launch& launch, Statement statement, int64_t time) {
    // A statement that TakeOver moves from an expired launch keeps the id it already has.
    if (statement.id.empty()) statement.id = NewUuid();
    statement.launchId = launch.id;
    // Platforms order the statements by their times.
    statement.time = std::max(time, LatestTime(launch) + 1);
    // The file comes before the note. If the program ends between them, Opened makes up for the
    // note; the other way round, the key would be known but nothing would be sent.
    Add(statement.Store());
    Note(launch, statement);
}

void StatementQueue::Note(const Cmi5Launch& launch, const Statement& statement) {
    Course& course = courses[launch.CourseKey()];
    // A new key starts with 0 and so differs from its time. When Opened notes waiting statements
    // again, unchanged times cause no writing.
    if (std::exchange(course[statement.Key()], statement.time) != statement.time) StoreCourse(launch);
}

void StatementQueue::StoreCourse(const Cmi5Launch& launch) {
    disk.Do([course = courses[launch.CourseKey()], file = coursesFolder / (launch.CourseKey() + ".json")] {
        WriteFileOrThrow(file, WriteJson(course), FileAccess::OwnerOnly);
    });
}

void StatementQueue::End() {
    if (const Cmi5Launch* launch = Current()) Close(*launch, MillisecondsNow());
    current.clear();
}

void StatementQueue::Close(const Cmi5Launch& launch, int64_t time) {
    // After a crash, there may be an older verdict, too: the last one counts.
    std::map<bool, Statement> last;
    auto foreseen = Foreseen(launch.id);
    for (auto& [statement, file] : foreseen) last[statement.IsVerdict()] = statement;
    // At most one verdict and one other statement remain. False sorts before true, so a
    // "completed" gets an earlier time than its verdict.
    for (auto& [isVerdict, statement] : last) {
        statement.held = false;
        if (MayTell(launch, statement)) Put(launch, statement, time);
    }
    // If a crash comes before this, the held files are found again at the next start, but MayTell
    // then knows their keys, so nothing is told twice.
    for (auto& [statement, file] : foreseen) Withdraw(file);

    const Course& course = courses[launch.CourseKey()];
    // A launch that never told anything has no beginning and needs no "terminated". Otherwise it
    // is put after the foreseen statements, and Put gives it the latest time.
    auto began = course.find(launch.id + "/initialized");
    if (began != course.end() && !course.contains(launch.id + "/terminated"))
        Put(launch, Statement::Terminated(double(time - began->second) / 1000), time);
    auto isItsOwn = [&](const Letter& letter) { return letter.content->value("launch", "") == launch.id; };
    // With no statement left to send, no answer would ever make Judge forget this launch.
    if (std::ranges::none_of(letters, isItsOwn)) Forget(launch.id);
}

void StatementQueue::TakeOver(const std::string& expiredId) {
    std::vector<Statement> foreseen;
    // Put and Withdraw change the list of letters during the loop, so it runs over a copy.
    for (const Letter& letter : std::list(letters)) {
        if (letter.content->value("launch", "") != expiredId) continue;
        Statement statement = Statement::Load(*letter.content);
        if (statement.held || statement.verb == "failed") {
            foreseen.push_back(std::move(statement)); // the learner may still do better
        } else if (!statement.FramesLaunch()) {
            // Tell opens the new launch if needed. The statement passed in is then already known
            // and is dropped, so repeating this for each letter does no harm.
            Tell(Statement::Initialized());
            // Tell would reject this statement, since its key was noted for the course when the
            // expired launch told it.
            Put(*Current(), std::move(statement), MillisecondsNow());
        }
        Withdraw(letter.file);
    }
    // Foresee replaces what was foreseen before, so an empty list would withdraw it.
    if (!foreseen.empty()) Foresee(std::move(foreseen));
    Forget(expiredId);
}

void StatementQueue::Forget(const std::string& launchId) {
    // The id may belong to the very launch that is erased, hence the copy.
    launches.erase(std::string(launchId));
    StoreLaunches();
}

void StatementQueue::StoreLaunches() {
    Json own = Json::array();
    for (auto& [id, launch] : launches) own.push_back(launch.ToJson());
    // If the store holds A, B and X, and this player has had A and B but forgotten A, the result
    // is B and X.
    disk.Do([all = std::move(own), known = ownLaunches]() mutable {
        // Those of another player that runs at the same time stay.
        for (const Json& stored : ParseJson(SecretStore::Get(launchesKey).value_or("")).value_or(Json::array()))
            if (std::string id; Fill(stored, "id", id) && !known.contains(id)) all.push_back(stored);
        all.empty() ? SecretStore::Remove(launchesKey) : void(SecretStore::Set(launchesKey, WriteJson(all)));
    });
}

std::optional<HttpRequest> StatementQueue::RequestFor(const Json& content) {
    auto launch = launches.find(content.value("launch", ""));
    if (launch == launches.end() || launch->second.expired) return {};
    Statement statement = Statement::Load(content);
    if (statement.held) return {};
    HttpRequest request = launch->second.Request("statements?statementId=" + statement.id);
    request.method = "PUT";
    request.headers.emplace_back("Content-Type", "application/json");
    request.body = WriteJson(statement.ToXApi(launch->second));
    return request;
}

void StatementQueue::Refuse(const Statement& statement, const Failure& reason) {
    Log::Error("[StatementQueue] The platform refused \"{}\", which is set aside: {}", statement.verb, reason);
    if (auto launch = launches.find(statement.launchId); launch != launches.end()) {
        // The time 0 makes the next Begin of this course drop the key, so the statement can be
        // told again under a new launch.
        courses[launch->second.CourseKey()][statement.Key()] = 0;
        StoreCourse(launch->second);
    }
    refused.insert(statement.launchId);
    onRefused();
}

Outbox::Outcome StatementQueue::Judge(const Json& content, const HttpResponse& answer) {
    constexpr int unauthorised = 401, thereAlready = 409;
    Statement statement = Statement::Load(content);
    // The request names the statement's id, so a conflict means that an earlier attempt arrived
    // although its answer was lost.
    Outcome outcome = answer.status == thereAlready ? Outcome::Delivered : UsualOutcome(answer);
    if (answer.status == unauthorised) {
        Log::Info("[StatementQueue] The platform wants a new code; its statements are kept until then");
        // The mark stops further requests for this launch and lets a later Begin take over its
        // statements. It is stored as well, so that it outlasts this run.
        launches.at(statement.launchId).expired = true;
        StoreLaunches();
        onExpired();
        return Outcome::Later;
    }
    if (outcome == Outcome::Later)
        Log::Info("[StatementQueue] \"{}\" is sent later: {}", statement.verb, answer.error);
    else if (outcome == Outcome::Refused)
        Refuse(statement, answer.error);
    // The launch is forgotten only after the statement's file is deleted: otherwise the file could never be sent.
    if (outcome != Outcome::Later && statement.verb == "terminated")
        disk.Do([] {}, [this, id = statement.launchId](auto&) { Forget(id); });
    return outcome;
}

} // namespace lumora
