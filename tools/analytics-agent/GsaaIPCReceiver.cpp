#include "tools/analytics-agent/GsaaIPCReceiver.h"

#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/streams/GBin2TextStream.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/text/GDictionaryText.h"
#include "foundation/text/GProtectedText.h"
#include "platform/files/GPathName.h"
#include "tools/analytics-agent/PMacAnalyticsImp.h"

GsaaIPCReceiver::GsaaIPCReceiver(bool* isRunning, ClientFactory createClient)
    : isRunning_(isRunning), createClient_(std::move(createClient)) {
    for (int32_t id = GsaaMessageConfigure; id <= GsaaMessageQuit; ++id) GetIPCManager()->RegisterReceiver(id, this);
}

// Messages end before the tracker does, since it may take seconds to send the last events.
GsaaIPCReceiver::~GsaaIPCReceiver() {
    GetIPCManager()->UnregisterReceiver(this);
    SetTracker(nullptr);
}

void GsaaIPCReceiver::Receive(const GIPCMessage& message) {
    const GString text = GDecodeProtectedText(GString(message.GetPayload(), GASCIIEncoding::GetGlobal(), true));
    if (message.GetID() == GsaaMessageConfigure) return Configure(text);
    if (message.GetID() == GsaaMessageQuit) *isRunning_ = false;
    GsaTracker* const tracker = GetTracker();
    if (!tracker) return;
    switch (message.GetID()) {
        case GsaaMessageStart:
            return tracker->Start();
        case GsaaMessageStop:
            return tracker->Stop();
        case GsaaMessageSetPrivacyMode:
            return tracker->SetPrivacyMode(text.ToLong());
        case GsaaMessageTrackEvent: {
            const auto [category, name] = ReadTokenPair(text);
            return tracker->TrackEvent(category, name);
        }
        case GsaaMessageSetCustomProperty: {
            const auto [index, value] = ReadTokenPair(text);
            return tracker->SetCustomProperty(index.ToLong(), value);
        }
    }
}

void GsaaIPCReceiver::Configure(const GString& text) const {
    GHashMap<int32_t, GString> values;
    ReadIntKeyDictionary(values, text);
    const auto get = [&](GsaaConfigKey key) {
        const GString* value = values.Find(key);
        return value ? *value : GString();
    };
    GPathName storageLocation;
    storageLocation.SetPathString(get(GsaaConfigStorageLocation));
    // The old tracker must have left the storage location before the new one uses it.
    SetTracker(nullptr);
    SetTracker(std::make_unique<PMacAnalyticsImp>(
        createClient_(), get(GsaaConfigProductID), get(GsaaConfigServiceURL), get(GsaaConfigProductEdition),
        get(GsaaConfigProductVersion), get(GsaaConfigProductBuild), get(GsaaConfigProductLanguage), storageLocation));
}

bool ReadIntKeyDictionary(GHashMap<int32_t, GString>& values, const GString& text) {
    GMemoryInStream characters(text.EncodeToBuffer(GUnicodeEncoding::GetGlobal()));
    GBin2TextStream tokens(characters, GUnicodeEncoding::GetGlobal());
    values.RemoveAll();
    return GReadDictionaryPairs(tokens,
                                [&](const GString& key, const GString& value) { values.Put(key.ToLong(), value); });
}

std::pair<GString, GString> ReadTokenPair(const GString& text) {
    GMemoryInStream characters(text.EncodeToBuffer(GUnicodeEncoding::GetGlobal()));
    GBin2TextStream tokens(characters, GUnicodeEncoding::GetGlobal());
    std::pair<GString, GString> pair;
    GString separator;
    tokens.ReadQuoted(pair.first);
    tokens.ReadChars(1, separator);
    tokens.ReadQuoted(pair.second);
    return pair;
}
