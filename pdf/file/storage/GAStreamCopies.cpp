#include "pdf/file/storage/GAStreamCopies.h"

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/reading/GAXRef.h"
#include "pdf/objects/bodies/GAStreamNativeImp.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GANumber.h"
#include "platform/files/GCopyStream.h"

GAStreamRecord GAStreamRecord::Write(GOutStream& out, const GAObjectID& id, const GADict& dict, GInStream& data) {
    GBuffer header("\r");
    header += GBuffer(id.GetNumber());
    header += " ";
    header += GBuffer(uint32_t{id.generation});
    header += " obj\n";
    GAStreamRecord record{};
    record.offset = out.Write(header);
    record.offset += dict.GetImp()->AsNative()->WriteObject(out, nullptr, nullptr);
    record.offset += out.Write("\rstream\n");
    record.length = static_cast<int64_t>(GCopyStream(data, out));
    out.Write("\rendstream\rendobj");
    return record;
}

GBuffer GAStreamRecord::GetLengthEntry(const GANumber& length) {
    constexpr int32_t kPlace = 28;
    GBuffer text("Length ");
    if (length.IsIndirect()) {
        text += GBuffer(length.GetObjectNumber());
        text += " ";
        text += GBuffer(length.GetGeneration());
        text += " R";
    } else {
        text += GBuffer(length.GetInt64());
    }
    while (text.GetLength() < kPlace) text.AppendByte(' ');
    return text;
}

void GAStreamCopies::Add(const GAStream& source, GAObjectNativeImp& copy) {
    copies_[source].push_back(&copy);
}

void GAStreamCopies::Remove(const GAObjectNativeImp& copy) {
    for (auto& [source, copies] : copies_) std::erase(copies, &copy);
    std::erase_if(copies_, [](auto& entry) { return entry.second.empty(); });
}

void GAStreamCopies::MoveAll() {
    while (!copies_.empty()) {
        Move(copies_.begin()->second);
        copies_.erase(copies_.begin());
    }
}

void GAStreamCopies::MoveThoseFrom(const GADoc& doc) {
    for (auto entry = copies_.begin(); entry != copies_.end();) {
        if (entry->first.GetDoc() == doc) {
            Move(entry->second);
            entry = copies_.erase(entry);
        } else {
            ++entry;
        }
    }
}

void GAStreamCopies::Move(const Copies& copies) {
    static const GNameKey kLength("Length");
    for (GAObjectNativeImp* const copy : copies) {
        auto& stream = static_cast<GAStreamNativeImp&>(*copy->AsStream());
        const std::unique_ptr<GInStream> data = stream.OpenOwnData();
        // The source's own entry counts encrypted bytes, or is wrong. This is no edit that could be undone.
        const GANumber length = factory_.NewNumber(static_cast<double>(GGetStreamLength(*data)), GAStorage::Direct);
        if (!length.IsEquivalent(stream.GetDict().Get(kLength)))
            stream.GetDict().GetImp()->AsDict()->Put(kLength, length);
        GAStreamRecord record;
        {
            const std::unique_ptr<GOutStream> out = factory_.xref_.OpenObjectOutStream(copy->GetID());
            record = GAStreamRecord::Write(*out, copy->GetID(), stream.GetDict(), *data);
        }
        bool fromFile;
        stream.ReplaceDataSource(std::make_unique<GPartialInStream>(
            factory_.xref_.OpenObjectStream(copy->GetID(), fromFile), record.offset, record.length));
        copy->ClearChanged();
        stream.GetDict().GetImp()->AsNative()->ClearChanged();
    }
}
