#include "tools/analytics-agent/GsaEventQueue.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>

namespace {

constexpr int kMillisecondsForOthers = 2000;

// The custom properties stand in a table of this connection, which is kept in memory.
constexpr const char* kSetUp[] = {
    "PRAGMA journal_mode = WAL",
    "PRAGMA synchronous = NORMAL",
    "PRAGMA secure_delete = ON",
    "PRAGMA temp_store = MEMORY",
    "PRAGMA cache_size = -256",
    "CREATE TABLE IF NOT EXISTS events (id INTEGER PRIMARY KEY, batch TEXT, product TEXT, time INTEGER, category TEXT,"
    " name TEXT, value REAL, properties TEXT)",
    "CREATE INDEX IF NOT EXISTS batches ON events (batch) WHERE batch IS NOT NULL",
    "CREATE TEMP TABLE properties (position INTEGER PRIMARY KEY, value TEXT)",
};

// 100,000 events are years of use, and some 20 MB.
constexpr const char* kAdd =
    "INSERT INTO events (product, time, category, name, value, properties)"
    " SELECT ?1, unixepoch(), ?2, ?3, ?4, ?5"
    " WHERE coalesce((SELECT max(id) FROM events) - (SELECT min(id) FROM events), 0) < 100000";

// The oldest events, as far as they are of one product: at most 1000, and no more than 100,000 bytes unless the first
// has more. That is the least that services take by default. Some hang up on more without a word, as a broken line
// does.
constexpr const char* kChooseBatch =
    "UPDATE events SET batch = ?1 WHERE id IN (SELECT id FROM"
    " (SELECT id, sum(length(CAST(category || name || properties AS BLOB))) OVER (ORDER BY id) AS size FROM events"
    " WHERE product = (SELECT product FROM events ORDER BY id LIMIT 1) ORDER BY id LIMIT 1000)"
    " WHERE size <= 100000 OR id = (SELECT min(id) FROM events))";

constexpr const char* kWriteBatch =
    "SELECT json_object('product', json(product), 'events', json_group_array(json_object('time', time,"
    " 'category', category, 'name', name, 'value', value, 'properties', json(properties))))"
    " FROM (SELECT * FROM events WHERE batch = ?1 ORDER BY id)";

// Two batches in place of one, as each key stands for the same events for ever.
constexpr const char* kSplitBatch =
    "UPDATE events SET batch = CASE WHEN id <= (SELECT (min(id) + max(id)) / 2 FROM events WHERE batch = ?1)"
    " THEN ?2 ELSE ?3 END WHERE batch = ?1";

void Remove(const std::string& path) {
    for (const char* suffix : {"", "-wal", "-shm"}) unlink((path + suffix).c_str());
}

// In a folder that others may write to, a file of theirs lies in wait for what will be written.
bool IsOwn(const struct stat& file) {
    return S_ISREG(file.st_mode) && file.st_uid == geteuid();
}

int OpenPrivateFile(const std::string& path) {
    const int file = open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    struct stat status;
    if (file < 0 || (fstat(file, &status) == 0 && IsOwn(status))) return file;
    close(file);
    return -1;
}

// SQLite gives its other files the permissions of the first.
bool CreatePrivateFile(const std::string& path) {
    const int file = OpenPrivateFile(path);
    if (file >= 0) close(file);
    return file >= 0;
}

bool HasForeignFile(const std::string& path) {
    for (const char* suffix : {"", "-wal", "-shm", "-journal"}) {
        struct stat status;
        if (lstat((path + suffix).c_str(), &status) == 0 && !IsOwn(status)) return true;
    }
    return false;
}

// Texts cut in the middle of a character may end with half a surrogate pair. No JSON may hold one, and a service may
// refuse the event for it.
std::string ReplaceLoneSurrogates(std::string_view utf8) {
    std::string sound(utf8);
    for (size_t at = 0; (at = sound.find('\xED', at)) != sound.npos; at += 3)
        if (at + 1 < sound.size() && static_cast<uint8_t>(sound[at + 1]) >= 0xA0) sound.replace(at, 3, "\uFFFD");
    return sound;
}

}  // namespace

void GsaEventQueue::Closer::operator()(sqlite3* database) const {
    sqlite3_close(database);
}

GsaEventQueue::GsaEventQueue(const std::string& folder, Arguments product) {
    if (folder.empty() || !OpenIn(folder)) Open(":memory:");
    product_ =
        Ask("SELECT json_object('identifier', ?1, 'version', ?2, 'build', ?3, 'edition', ?4, 'language', ?5,"
            " 'multiSession', json(?6))",
            product);
}

GsaEventQueue::~GsaEventQueue() {
    if (turn_ >= 0) close(turn_);
}

// The turn has a file of its own: SQLite locks the other in its own way, and replaces it when it is damaged.
bool GsaEventQueue::OpenIn(const std::string& folder) {
    std::error_code ignored;
    std::filesystem::create_directories(folder, ignored);
    const int turn = OpenPrivateFile(folder + "/events.turn");
    if (turn < 0) return false;
    const std::string path = folder + "/events.sqlite";
    const bool isOpen = CreatePrivateFile(path) && !HasForeignFile(path) && Open(path) && !HasForeignFile(path);
    isOpen ? turn_ = turn : close(turn);
    return isOpen;
}

// A damaged file can't be read by anybody any more, so a new one takes its place.
bool GsaEventQueue::Open(const std::string& path) {
    for (const bool isLastTry : {false, true}) {
        sqlite3* database = nullptr;
        sqlite3_open(path.c_str(), &database);
        database_.reset(database);
        sqlite3_busy_timeout(database, kMillisecondsForOthers);
        bool isSetUp = true;
        for (const char* sql : kSetUp) isSetUp = isSetUp && Run(sql);
        if (isSetUp && Ask("PRAGMA quick_check(1)") == "ok") return true;
        const int error = sqlite3_errcode(database);
        if (isLastTry || (!isSetUp && error != SQLITE_CORRUPT && error != SQLITE_NOTADB)) break;
        database_.reset();
        Remove(path);
        CreatePrivateFile(path);
    }
    return false;
}

bool GsaEventQueue::Execute(const char* sql, Arguments arguments, std::string* answer) {
    sqlite3_stmt* statement = nullptr;
    int result = sqlite3_prepare_v2(database_.get(), sql, -1, &statement, nullptr);
    int index = 0;
    for (const std::string_view argument : arguments) {
        const std::string text = ReplaceLoneSurrogates(argument);
        sqlite3_bind_text(statement, ++index, text.data(), static_cast<int>(text.size()), SQLITE_TRANSIENT);
    }
    if (result == SQLITE_OK) result = sqlite3_step(statement);
    if (result == SQLITE_ROW && answer) {
        const void* text = sqlite3_column_blob(statement, 0);
        if (text)
            answer->assign(static_cast<const char*>(text), static_cast<size_t>(sqlite3_column_bytes(statement, 0)));
    }
    const bool isDone = result == SQLITE_ROW || result == SQLITE_DONE;
    if (!isDone) Complain(sqlite3_errmsg(database_.get()));
    sqlite3_finalize(statement);
    return isDone;
}

// Once: a full disk would fill the pipe of a host that doesn't read it, and then the agent would wait for ever.
void GsaEventQueue::Complain(const char* message) {
    if (complaints_.insert(message).second) std::fprintf(stderr, "analytics-agent: event queue: %s\n", message);
}

std::string GsaEventQueue::Ask(const char* sql, Arguments arguments) {
    std::string answer;
    Execute(sql, arguments, &answer);
    return answer;
}

void GsaEventQueue::SetProperty(int32_t index, const std::string& value) {
    Run("INSERT OR REPLACE INTO properties VALUES (?1, ?2)", {std::to_string(index), value});
}

void GsaEventQueue::Add(const std::string& name, const std::string& category, double value, bool withProperties) {
    const std::string properties =
        withProperties ? Ask("SELECT json_group_object(position, value) FROM properties") : "{}";
    const std::string number = std::to_string(value);
    const Arguments event = {product_, category, name, number, properties};
    if (Run(kAdd, event) || turn_ < 0) return;
    if (!spare_) spare_ = std::make_unique<GsaEventQueue>("", Arguments{});
    spare_->Run(kAdd, event);
}

void GsaEventQueue::ForgetEvents() {
    spare_.reset();
    Run("DELETE FROM events");
    Run("PRAGMA wal_checkpoint(TRUNCATE)");
}

void GsaEventQueue::ForgetProperties() {
    if (spare_) spare_->ForgetProperties();
    Run("UPDATE events SET properties = '{}'");
    Run("PRAGMA wal_checkpoint(TRUNCATE)");
}

bool GsaEventQueue::TakeTurn() {
    return turn_ < 0 || flock(turn_, LOCK_EX | LOCK_NB) == 0;
}

void GsaEventQueue::EndTurn() {
    if (turn_ >= 0) flock(turn_, LOCK_UN);
}

// What is only in memory leaves first: a file that can't be changed may offer the same batch again and again.
std::optional<GsaEventQueue::Batch> GsaEventQueue::GetNextBatch() {
    if (spare_) {
        if (std::optional<Batch> batch = spare_->GetNextBatch()) return batch;
        spare_.reset();
    }
    Batch batch;
    batch.key = Ask("SELECT batch FROM events WHERE batch IS NOT NULL LIMIT 1");
    if (batch.key.empty()) batch.key = CreateBatch();
    if (batch.key.empty()) return {};
    batch.json = Ask(kWriteBatch, {batch.key});
    return batch;
}

std::string GsaEventQueue::CreateKey() {
    return Ask("SELECT lower(hex(randomblob(16)))");
}

std::string GsaEventQueue::CreateBatch() {
    if (Ask("SELECT id FROM events LIMIT 1").empty()) return {};
    const std::string key = CreateKey();
    return Run(kChooseBatch, {key}) ? key : std::string();
}

int GsaEventQueue::CountEvents(const std::string& key) {
    return std::atoi(Ask("SELECT count(*) FROM events WHERE batch = ?1", {key}).c_str());
}

bool GsaEventQueue::RemoveBatch(const std::string& key) {
    if (spare_ && spare_->CountEvents(key) > 0) return spare_->RemoveBatch(key);
    return Run("DELETE FROM events WHERE batch = ?1", {key});
}

bool GsaEventQueue::RefuseBatch(const std::string& key) {
    if (spare_ && spare_->CountEvents(key) > 0) return spare_->RefuseBatch(key);
    if (CountEvents(key) > 1) return Run(kSplitBatch, {key, CreateKey(), CreateKey()});
    Complain("dropped an event that the service refuses for ever");
    return RemoveBatch(key);
}
