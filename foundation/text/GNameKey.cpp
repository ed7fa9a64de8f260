#include "foundation/text/GNameKey.h"

#include "foundation/GMutex.h"
#include "foundation/containers/GHashMap.h"

// Hundreds of name constants are made before main and used until the very end, so the table makes itself and stays.
struct GInternTable {
    GMutex mutex;
    GHashMap<GBuffer, const GInternedBuffer*> records;  // the keys borrow the bytes of the records

    static GInternTable& Get() {
        static GInternTable& table = *new GInternTable;
        return table;
    }
    const GInternedBuffer* Intern(const GBuffer& bytes, bool borrow) {
        GLeafLock lock(mutex);
        if (auto* known = records.Find(bytes)) return *known;
        auto* record = new GInternedBuffer{borrow ? bytes : GBuffer(bytes.GetData(), bytes.GetLength()), bytes.Hash()};
        records.Put(GBuffer::Borrow(record->bytes.GetData(), record->bytes.GetLength()), record);
        return record;
    }
};

const GBuffer& GNameKey::GetBuffer() const {
    static const GBuffer& empty = *new GBuffer;
    return record_ ? record_->bytes : empty;
}

void GInternBuffer(GNameKey& key, const GBuffer& bytes) {
    if (key.record_ && key.record_->bytes == bytes) return;
    key.record_ = GInternTable::Get().Intern(bytes, false);
}

void GInternCString(GNameKey& key, const char* text) {
    GBuffer literal;
    literal.AttachCString(text);
    key.record_ = GInternTable::Get().Intern(literal, true);
}
