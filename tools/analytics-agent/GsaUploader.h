#pragma once

#include <memory>
#include <string>

#include "foundation/memory/GNonCopyable.h"

// Sends batches of events to the service, one at a time and without ever blocking: the transfer goes on whenever
// Advance is called. A batch is
//
//     POST <address of the service>
//     Content-Type: application/json
//     Content-Encoding: gzip
//     Idempotency-Key: <32 hexadecimal digits>
//
//     {"product": {"identifier", "version", "build", "edition", "language", "multiSession"},
//      "events": [{"time": <seconds since 1970>, "category", "name", "value", "properties": {"<index>": "<value>"}}]}
//
// and any status from 200 to 299 confirms all of it; 400, 413 and 422 refuse it for ever, for what it holds or for its
// size, any other answer only this time. A service that gets a key again has those events already and only confirms
// them. Nothing but https to a host with a valid certificate is spoken, and no redirection is followed.
class GsaUploader : GNonCopyable {
  public:
    enum class State { Idle, Sending, Confirmed, Refused, Failed };

    explicit GsaUploader(const std::string& serviceURL);
    // Gives up what is being sent.
    ~GsaUploader();

    void Send(const std::string& key, const std::string& json);
    // Waits for so many milliseconds at most for something to do.
    State Advance(int milliseconds);

  private:
    struct Connection;

    std::unique_ptr<Connection> connection_;
    std::string body_;
    State state_ = State::Idle;
};
