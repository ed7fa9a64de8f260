#include "platform/GTraceSettings.h"

#include <string_view>

#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/messages/GException.h"
#include "foundation/text/GDictionaryText.h"
#include "platform/files/GFileSystem.h"
#include "platform/files/GSpecialFolder.h"
#include "platform/system/PUNIXFileSystem.h"

static std::unique_ptr<GTraceSettings> global;

// Unknown words and missing keys leave the flag as it is.
static void ReadFlag(const GDictionary& block, const char* key, bool& flag) {
    const GString* value = block.Find(key);
    if (!value) return;
    GString word = *value;
    word.MakeUpper();
    if (word == "TRUE" || word == "1") flag = true;
    if (word == "FALSE" || word == "0") flag = false;
}

static void ReadText(const GDictionary& block, const char* key, GBuffer& text) {
    const GString* value = block.Find(key);
    if (value && !value->IsEmpty()) text = value->EncodeToBuffer(GPlatformEncoding::GetSystem());
}

GTraceSettings::GTraceSettings() {
    // Nearly always there is no such folder, and one question is all that a start pays.
    const GPathName folder = GFileSystem::GetTraceFolder();
    if (!GFileSystem::IsExistingFolder(folder)) return;
    GPathName file = folder.Combine(GSpecialFolder(kFolderModule).GetBaseName());
    file.SetExtension("tpr");
    try {
        if (PUNIXFileSystem::IsPlainFileOfUserOrRoot(file)) Load(file);
    } catch (const GException&) {
        // Tracing is never worth a failed start.
    }
}

void GTraceSettings::Load(const GPathName& path) {
    GDictBufferReader::Blocks blocks;
    GDictBufferReader reader(blocks, "#BEGINPREFS", "#ENDPREFS");
    reader.ReadFile(path);
    if (const GDictionary* defaults = reader.FindBlock("Defaults")) {
        ReadFlag(*defaults, "Log", log);
        ReadFlag(*defaults, "LogAssert", logAssert);
        ReadFlag(*defaults, "LogDetail", logDetail);
        ReadFlag(*defaults, "AssertOnLog", assertOnLog);
        ReadFlag(*defaults, "AssertOnAssert", assertOnAssert);
        ReadFlag(*defaults, "AssertOnDetail", assertOnDetail);
        ReadText(*defaults, "Indent", indent);
        ReadText(*defaults, "Prefix", prefix);
        ReadFlag(*defaults, "LogLocation", logLocation);
        ReadFlag(*defaults, "LogTime", logTime);
        ReadFlag(*defaults, "AlwaysUseNewFile", alwaysUseNewFile);
        reader.RemoveBlock("Defaults");
    }
    for (const auto& [name, block] : blocks) {
        const bool isDetail = name.GetView().ends_with("DE");
        const bool isAssert = name.GetView().ends_with("AS");
        bool logs = isDetail ? logDetail : isAssert ? logAssert : log;
        bool asserts = isDetail ? assertOnDetail : isAssert ? assertOnAssert : assertOnLog;
        ReadFlag(block, "Log", logs);
        ReadFlag(block, "Assert", asserts);
        categories.Put(name, static_cast<uint8_t>((logs ? kLog : 0) | (asserts ? kAssert : 0)));
    }
}

GTraceSettings* GTraceSettings::GetGlobal() {
    return global.get();
}

void GTraceSettings::SetGlobal(std::unique_ptr<GTraceSettings> settings) {
    global = std::move(settings);
}
