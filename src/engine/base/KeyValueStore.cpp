/*
 * Keeps texts, integers and floats under text keys in a single SQLite table. Opening tries to
 * write first, falls back to reading only, and then checks for damage; a damaged file is set aside
 * and a new one begun. Each access prepares a short-lived Statement, binds the key and runs it. If
 * the store can't be opened, `database` is null: reads then find nothing and writes return false.
 */
#include "engine/base/KeyValueStore.h"

#include "engine/base/Log.h"

#include <glib.h>
#include <sqlite3.h>

#include <memory>
#include <mutex>

namespace lumora {

namespace {

// Guards `own` and `ownFolder`, but not the use of the store that Get returns.
std::mutex ownMutex;
std::unique_ptr<KeyValueStore> own;

/// Moves a damaged store out of the way, with what SQLite keeps beside it, and returns where it stands now.
Path PutAside(const Path& file) {
    std::error_code problem;
    Path aside = file.string() + ".damaged";
    // Earlier damaged stores are kept: the second becomes "store.db.damaged-2".
    for (int i = 2; std::filesystem::exists(aside, problem); i++)
        aside = fmt::format("{}.damaged-{}", file.string(), i);
    // A write-ahead log left behind would sit beside the new store under the name that belongs to
    // it. Parts that don't exist are skipped, as `problem` is ignored.
    for (auto part : {"", "-wal", "-shm"})
        std::filesystem::rename(file.string() + part, aside.string() + part, problem);
    Log::Error("[KeyValueStore.Open] \"{}\" is damaged: it now stands under \"{}\", and a new one begins",
               file.string(), aside.filename().string());
    return aside;
}

/// Finds damage that lies deeper than the first page, which opening the store has read.
int FindDamage(sqlite3* database) {
    bool sound = false;
    // Called for each row of the answer; a sound database gives the single row "ok".
    auto read = [](void* sound, int, char** values, char**) {
        *static_cast<bool*>(sound) = values[0] && std::string_view(values[0]) == "ok";
        return 0;
    };
    int result = sqlite3_exec(database, "PRAGMA quick_check(1)", read, &sound, nullptr);
    // The check itself can succeed and still describe damage, so that case is turned into the code
    // on which the constructor sets the file aside.
    return result == SQLITE_OK && !sound ? SQLITE_CORRUPT : result;
}

/// A prepared statement about a single key, which is its first parameter.
class Statement {
public:
    // Neither the key nor a bound text is copied, so both must outlive the Statement.
    Statement(sqlite3* database, const char* text, std::string_view key) : key(key) {
        if (!database) return; // the database did not open, and the log says why
        result = sqlite3_prepare_v2(database, text, -1, &statement, nullptr);
        sqlite3_bind_text(statement, 1, key.data(), int(key.size()), SQLITE_STATIC);
    }
    Statement(const Statement&) = delete;
    Statement& operator=(const Statement&) = delete;
    ~Statement() { sqlite3_finalize(statement); }
    operator sqlite3_stmt*() const { return statement; }

    /// Returns SQLITE_ROW, SQLITE_DONE or a failure. The log names a failure, but never the value.
    int Run() {
        // The database never opened. This returns without logging, or every access would repeat
        // the message.
        if (!statement && result == SQLITE_OK) return SQLITE_CANTOPEN;
        // A failed prepare leaves its code in `result`: the step is skipped, and the code is
        // logged below.
        if (result == SQLITE_OK) result = sqlite3_step(statement);
        if (result != SQLITE_ROW && result != SQLITE_DONE)
            Log::Error("[KeyValueStore] \"{}\": {}", key, sqlite3_errstr(result));
        return result;
    }
    bool Done() { return Run() == SQLITE_DONE; }
    // Without the type check SQLite would convert: a stored text "abc" would read as the integer
    // 0.
    bool HasRow(int type) { return Run() == SQLITE_ROW && sqlite3_column_type(statement, 0) == type; }

private:
    std::string_view key;
    sqlite3_stmt* statement = nullptr;
    int result = SQLITE_OK;
};

Path ownFolder;

constexpr auto ReadValue = "SELECT value FROM entries WHERE key = ?";
constexpr auto WriteValue = "REPLACE INTO entries VALUES (?, ?)";

} // namespace

KeyValueStore& KeyValueStore::Get() {
    std::lock_guard lock(ownMutex);
    // Opened on first use, so UseFolder has to come before the first Get to spare opening a store
    // in the usual folder.
    if (!own) own = std::make_unique<KeyValueStore>(Folders::Data() / ownFolder / "store.db");
    return *own;
}

void KeyValueStore::UseFolder(Path below) {
    std::lock_guard lock(ownMutex);
    // Ends the life of the store that Get has handed out; references to it must not be used any
    // more. The next Get opens one in the new folder.
    own.reset();
    ownFolder = std::move(below);
}

void KeyValueStore::Close() {
    std::lock_guard lock(ownMutex);
    own.reset();
}

KeyValueStore::KeyValueStore(const Path& file) {
    int result = Open(file);
    // Only damage leads to a new store. A file that is locked or can't be reached stays where it
    // is, and there is no second retry.
    if (result == SQLITE_CORRUPT || result == SQLITE_NOTADB) {
        damagedFile = PutAside(file);
        result = Open(file);
    }
    if (result != SQLITE_OK)
        Log::Error("[KeyValueStore.Open] \"{}\" can't be used: {}", file.string(), sqlite3_errstr(result));
}

KeyValueStore::~KeyValueStore() { sqlite3_close_v2(database); }

/// For a folder in which nothing can be written, as on a machine that is locked for its visitors: SQLite then needs to
/// be told that no other program writes there either.
static int OpenToRead(const Path& file, sqlite3*& database) {
    // The URI form escapes letters such as "?" in the path, which would otherwise begin the
    // parameters.
    std::unique_ptr<char, decltype(&g_free)> address(g_filename_to_uri(file.c_str(), nullptr, nullptr), g_free);
    if (!address) return SQLITE_CANTOPEN;
    return sqlite3_open_v2(fmt::format("{}?immutable=1", address.get()).c_str(), &database,
                           SQLITE_OPEN_READONLY | SQLITE_OPEN_URI, nullptr);
}

int KeyValueStore::Open(const Path& file) {
    std::error_code problem;
    std::filesystem::create_directories(file.parent_path(), problem);
    int result = sqlite3_open(file.c_str(), &database);
    if (result == SQLITE_OK) {
        // Another connection may hold the file for a moment: wait up to a second before giving up
        // as busy.
        sqlite3_busy_timeout(database, 1000);
        // sqlite3_open has not read the file yet, so one that is no database shows itself here.
        result = sqlite3_exec(database,
                              "PRAGMA journal_mode=WAL; PRAGMA synchronous=NORMAL;"
                              "CREATE TABLE IF NOT EXISTS entries (key TEXT PRIMARY KEY, value NOT NULL) WITHOUT ROWID",
                              nullptr, nullptr, nullptr);
    }
    // The low byte is the basic code: the extended 1032 gives 8, which is SQLITE_READONLY.
    if (int kind = result & 0xFF; kind == SQLITE_CANTOPEN || kind == SQLITE_READONLY) {
        sqlite3_close_v2(database);
        result = OpenToRead(file, database);
    }
    if (result == SQLITE_OK) result = FindDamage(database);
    if (result != SQLITE_OK) {
        sqlite3_close_v2(database);
        // Statement takes null as the sign that there is no store.
        database = nullptr;
    }
    return result & 0xFF;
}

std::optional<std::string> KeyValueStore::GetText(std::string_view key) const {
    Statement entry(database, ReadValue, key);
    if (!entry.HasRow(SQLITE_TEXT)) return {};
    // The text is fetched before its size, since the fetch may convert the value and so change the
    // byte count. With the size, zero bytes inside a text survive.
    auto text = reinterpret_cast<const char*>(sqlite3_column_text(entry, 0));
    return std::string(text, size_t(sqlite3_column_bytes(entry, 0)));
}

std::optional<int> KeyValueStore::GetInteger(std::string_view key) const {
    Statement entry(database, ReadValue, key);
    if (!entry.HasRow(SQLITE_INTEGER)) return {};
    return sqlite3_column_int(entry, 0);
}

std::optional<float> KeyValueStore::GetFloat(std::string_view key) const {
    Statement entry(database, ReadValue, key);
    if (!entry.HasRow(SQLITE_FLOAT)) return {};
    return float(sqlite3_column_double(entry, 0));
}

// True for a value of any type, even where the getter for another type returns nothing.
bool KeyValueStore::Has(std::string_view key) const { return Statement(database, ReadValue, key).Run() == SQLITE_ROW; }

bool KeyValueStore::SetText(std::string_view key, std::string_view value) {
    Statement entry(database, WriteValue, key);
    // An empty view may hold a null pointer, which SQLite would store as NULL.
    sqlite3_bind_text(entry, 2, value.empty() ? "" : value.data(), int(value.size()), SQLITE_STATIC);
    return entry.Done();
}

bool KeyValueStore::SetInteger(std::string_view key, int value) {
    Statement entry(database, WriteValue, key);
    // The column has no declared type, so SQLite keeps the value as an integer, and only
    // GetInteger finds it.
    sqlite3_bind_int(entry, 2, value);
    return entry.Done();
}

bool KeyValueStore::SetFloat(std::string_view key, float value) {
    Statement entry(database, WriteValue, key);
    // Stored as a real number even when whole: 2.0 is found by GetFloat, not by GetInteger.
    sqlite3_bind_double(entry, 2, value);
    return entry.Done();
}

void KeyValueStore::Remove(std::string_view key) {
    Statement(database, "DELETE FROM entries WHERE key = ?", key).Run();
}

void KeyValueStore::RemoveAll(std::string_view beginning) {
    // Compares the beginning exactly, where LIKE would ignore case and treat "%" and "_" as
    // wildcards: "view_" removes "view_zoom", but neither "View_zoom" nor "viewer". Both ?1 are
    // the one bound key.
    Statement(database, "DELETE FROM entries WHERE substr(key, 1, length(?1)) = ?1", beginning).Run();
}

} // namespace lumora
