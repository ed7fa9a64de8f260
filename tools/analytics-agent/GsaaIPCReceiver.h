#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <utility>

#include "foundation/containers/GHashMap.h"
#include "foundation/text/GString.h"
#include "platform/messaging/GIPCManager.h"

class GsaClient;

// The host's messages. Payloads are protected text (foundation/text/GProtectedText.h).
enum GsaaMessage : int32_t {
    GsaaMessageConfigure = 10000,          // a dictionary block whose keys are GsaaConfigKey
    GsaaMessageStart = 10001,              // no payload
    GsaaMessageStop = 10002,               // no payload
    GsaaMessageSetPrivacyMode = 10003,     // a GsaPrivacyType in decimal digits
    GsaaMessageTrackEvent = 10004,         // "category" "name"
    GsaaMessageSetCustomProperty = 10005,  // "index" "value"
    GsaaMessageQuit = 10006,               // no payload
};

enum GsaaConfigKey : int32_t {
    GsaaConfigProductVersion = 0,
    GsaaConfigProductBuild = 1,
    GsaaConfigProductID = 2,
    GsaaConfigServiceURL = 3,
    GsaaConfigStorageLocation = 4,
    GsaaConfigProductEdition = 5,
    GsaaConfigProductLanguage = 6,
};

// Drives the current tracker as the host's messages say. The first message that does anything configures a tracker; it
// is deleted with the receiver.
class GsaaIPCReceiver : public GIPCReceiver {
  public:
    using ClientFactory = std::function<std::unique_ptr<GsaClient>()>;

    // The flag is cleared when the host wants the program to end.
    GsaaIPCReceiver(bool* isRunning, ClientFactory createClient);
    ~GsaaIPCReceiver() override;

    void Receive(const GIPCMessage& message) override;

  private:
    void Configure(const GString& text) const;

    bool* const isRunning_;
    const ClientFactory createClient_;
};

// False when the text is damaged; what was read before the damage stays in the map.
bool ReadIntKeyDictionary(GHashMap<int32_t, GString>& values, const GString& text);
// Two quoted texts with one character between them. What isn't there is empty.
std::pair<GString, GString> ReadTokenPair(const GString& text);
