#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "foundation/memory/GNonCopyable.h"

struct sqlite3;

// Events on their way to the service, in an SQLite file of the storage folder. An event that Add has returned for
// survives the death of the process; one that was stored in the last seconds before a power cut may be missing.
//
// Events leave in batches. A batch is written down, with a random key, before it is sent for the first time, and stays
// the same until the service has confirmed it. Whoever sends it again, after a lost answer or a crash, sends the same
// events under the same key, so that the service can tell a repetition.
//
// Several processes may share a folder. All of them may add; only the one that holds the turn may send. Other users may
// have the folder too, but nothing of theirs in it is ever used. While the file takes no more, events wait in memory.
//
// The queue holds nothing that must not be sent: when the user's choice narrows, it forgets at once what went too far.
class GsaEventQueue : GNonCopyable {
  public:
    // Without a usable folder, the queue lives in memory only. The description of the product, a JSON object, goes with
    // each event, because a later version may have to send it.
    GsaEventQueue(const std::string& folder, std::initializer_list<std::string_view> product);
    ~GsaEventQueue();

    void SetProperty(int32_t index, const std::string& value);
    // Events beyond a limit are refused, as nobody seems to collect them.
    void Add(const std::string& name, const std::string& category, double value, bool withProperties);
    void ForgetEvents();
    void ForgetProperties();

    // False while another process has it.
    bool TakeTurn();
    void EndTurn();

    struct Batch {
        std::string key;
        std::string json;
    };
    std::optional<Batch> GetNextBatch();
    // Both answer false when the file can't be changed; the batch will be sent again then.
    bool RemoveBatch(const std::string& key);
    // For a batch that the service will never take: parts of it come next, or it goes when it is a single event.
    bool RefuseBatch(const std::string& key);

  private:
    using Arguments = std::initializer_list<std::string_view>;
    struct Closer {
        void operator()(sqlite3* database) const;
    };

    bool OpenIn(const std::string& folder);
    bool Open(const std::string& path);
    std::string CreateKey();
    std::string CreateBatch();
    int CountEvents(const std::string& key);
    bool Run(const char* sql, Arguments arguments = {}) { return Execute(sql, arguments, nullptr); }
    // The first column of the first row, or nothing.
    std::string Ask(const char* sql, Arguments arguments = {});
    bool Execute(const char* sql, Arguments arguments, std::string* answer);
    void Complain(const char* message);

    std::unique_ptr<sqlite3, Closer> database_;
    std::string product_;
    std::set<std::string> complaints_;
    int turn_ = -1;  // the locked file; none for a queue in memory
    std::unique_ptr<GsaEventQueue> spare_;
};
