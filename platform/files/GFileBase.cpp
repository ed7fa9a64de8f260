#include "platform/files/GFileBase.h"

#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "platform/files/GFileSystem.h"

template <class Imp>
GFileBase<Imp>::~GFileBase() {
    if (!deleteOnClose_) return;
    try {
        this->CloseFile();
        GFileSystem::Delete(this->GetPathName());
    } catch (const GException&) {
        // The file stays; nobody is left to tell.
    }
}

template <class Imp>
void GFileBase<Imp>::Open(int32_t flags) {
    if (open_) return;
    flags_ = flags;
    writeDeferred_ = (flags & kOpenWrite) && !(flags & (kOpenCreate | kOpenTruncate | kOpenSharedWrite));
    this->OpenFile(writeDeferred_ ? kOpenRead : flags);
    open_ = true;
}

template <class Imp>
void GFileBase<Imp>::EnsureWritable() {
    if (!writeDeferred_) return;
    // Emptying belongs to the first opening only.
    this->OpenFile(flags_ & ~kOpenTruncate);
    writeDeferred_ = false;
}

template <class Imp>
void GFileBase<Imp>::ReopenReadOnly() {
    if (writeDeferred_ || !(flags_ & kOpenRead)) return;
    this->SetCachedPosition(0);
    this->SetCachedSize(-1);
    this->OpenFile(kOpenRead);
    writeDeferred_ = true;
}

template <class Imp>
int32_t GFileBase<Imp>::Read(GBuffer& out, int32_t n) {
    out.SetLength(0);
    return n > 0 ? this->ReadBytes(out, n) : 0;
}

template <class Imp>
int32_t GFileBase<Imp>::Write(const GBuffer& data) {
    EnsureWritable();
    return this->WriteBytes(data);
}

template <class Imp>
int64_t GFileBase<Imp>::GetSize() {
    if (this->GetCachedSize() == -1) this->SetCachedSize(this->GetLength());
    return this->GetCachedSize();
}

template class GFileBase<PUNIXFileImp>;
