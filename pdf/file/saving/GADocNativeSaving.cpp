#include <filesystem>
#include <optional>

#include "filters/ciphers/GMD5.h"
#include "foundation/messages/GException.h"
#include "foundation/signals/GProgress.h"
#include "foundation/signals/GSignal.h"
#include "foundation/streams/GPartialInStream.h"
#include "foundation/text/GDateTime.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/saving/GADeletedPages.h"
#include "pdf/file/saving/GADocWriter.h"
#include "pdf/file/storage/GANativePDFFile.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GAObjectCacheRegistry.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAProcessingStrategy.h"
#include "platform/files/GCopyStream.h"
#include "platform/files/GFileInStream.h"
#include "platform/files/GFileSystem.h"
#include "platform/files/GSpecialFolder.h"
#include "platform/files/GTemporaryFile.h"

// A save must never cost a document. A new file is complete and on disk before it takes the place of the old one; a
// section for the document's own file doesn't count before all of it is there, and is cut off again when something
// fails. Only then the document lets go of what it has loaded, so that a failed save loses no edits either.

namespace {

// A new file beside the target, to take its place. Where it can't be there, the target is refused.
class Replacement {
  public:
    explicit Replacement(const GPathName& target) : target_(target) {
        OrRefuse([&] { file_.emplace(target.GetParent()); });
    }
    GOutStream& GetOutStream() { return file_->GetOutStream(); }
    void TakePlace() {
        OrRefuse([&] { file_->Replace(target_); });
    }

  private:
    template <class Step>
    void OrRefuse(Step step) {
        try {
            step();
        } catch (const GAbortException&) {
            throw;
        } catch (const GMemoryException&) {
            throw;
        } catch (const GException&) {
            throw GASimpleException(kGAErrorTargetNotWritable);
        }
    }

    const GPathName& target_;
    std::optional<GTemporaryFile> file_;
};

}  // namespace

void GADocNativeImp::Save(const GADocSaveParams& params) {
    if (!IsLoaded()) throw GAExLowLevelNative(kGAErrorNoDocument);
    const GProgressStep step(1.0);
    const GPathName target = GFileSystem::ResolveLinkOrAlias(params.target.IsEmpty() ? path_ : params.target);
    CheckTarget(target, params.IsIncremental());
    const GNameKey idKey("ID");
    const bool hadID = factory_->GetTrailer().Has(idKey);
    RenewID();
    GADocSaveParams work = params;
    work.security.FillFrom(GetNextSecurity());
    const GADoc self(*this);
    GSignal<GADocWillSaveMessage>::Get(GASignalWillSave).Send({self, &work});
    try {
        if (work.IsIncremental() && CanAppendTo(target)) {
            SaveIncremental(target, work);
        } else {
            SaveFull(target, work);
        }
    } catch (...) {
        // Nobody hears of the end of this save, and the objects are still good.
        if (GAObjectCacheRegistry* const registry = GAObjectCacheRegistry::Get()) registry->SetValidity(self, true);
        // By identifiers that no file has, nobody would know the document again.
        const GAUndoSuspender suspender(GetUndoManager());
        if (!hadID) factory_->GetTrailer().Remove(idKey);
        throw;
    }
    ForgetNextSecurity();
    ReloadAfterSave(params.target.IsEmpty() ? path_ : params.target);
    GSignal<GADocDidSaveMessage>::Get(GASignalDidSave).Send({self});
}

void GADocNativeImp::CheckTarget(const GPathName& target, bool isIncremental) const {
    const bool isOwn = !path_.IsEmpty() && GFileSystem::IsSameFile(target, path_);
    if (isOwn && isIncremental && !writable_) throw GASimpleException(kGAErrorAppendToReadOnlyFile);
    if (!GFileSystem::IsExistingFile(target)) return;
    // A pipe or a device would be replaced like a file.
    if (std::error_code error; !std::filesystem::is_regular_file(target.GetSystemPath(), error))
        throw GASimpleException(kGAErrorTargetNotWritable);
    if (!GFileSystem::IsWritable(target) || (!isOwn && GFileSystem::IsInUse(target)))
        throw GASimpleException(kGAErrorTargetNotWritable);
}

// The first identifier names the document for ever, the second one this version of it. An encrypted document without a
// first one has its key from an empty one, which must stay.
void GADocNativeImp::RenewID() {
    static const GNameKey kID("ID");
    const GAUndoSuspender suspender(GetUndoManager());
    GBuffer text;
    GDateTime(true).FormatPDF(text);
    text += path_.GetPathString().GetBytes();
    if (const GAObject info = GetInfo(); info.GetType() == GAType::Dict) {
        GADictIterator entries(info.ToDict());
        for (GAObject value; entries.NextValue(value);) {
            if (value.GetType() == GAType::String) text += value.ToString().GetBytes();
        }
    }
    GBuffer digest;
    MD5DigestBuffer(text, digest);

    const GADict trailer = factory_->GetTrailer();
    const GAObject old = trailer.Get(kID);
    const GAObject first = old.GetType() == GAType::Array ? old.ToArray().Get(0) : GANull();
    const bool hasFirst = first.GetType() == GAType::String;
    const GBuffer kept = hasFirst ? first.ToString().GetBytes() : HasEncrypt() ? GBuffer() : digest;
    // In an object of its own it would be encrypted, and nobody could open the file.
    if (old.IsIndirect()) trailer.Remove(kID);
    SetID(kept, digest);
}

void GADocNativeImp::SaveFull(const GPathName& target, const GADocSaveParams& params) {
    GADeletedPages deleted(*factory_);
    Send(GASignalReleaseCaches);
    // What a linearised file wants changed would otherwise cost a failed save what can be redone.
    GATrialEdits edits(GetUndoManager());
    Replacement file(target);
    GADocWriter writer(*this, params, std::nullopt);
    {
        const GProgressStep step(0.9);
        writer.SaveDocument(file.GetOutStream(), 0, deleted);
    }
    CheckFileIsWhole();
    file.TakePlace();
    edits.Keep();
    if (writer.GetNewPassword()) SetPassword(*writer.GetNewPassword());
}

// What was read from a file that somebody cut short meanwhile may lack its end, and nothing else would tell.
void GADocNativeImp::CheckFileIsWhole() const {
    if (file_ && file_->GetSharedFile()->GetLength() < file_->GetSize()) throw GASimpleException(kGAErrorParser);
}

// Where the file on disk isn't the one that was read, or its cross-reference is beyond use, there is nothing to append
// to.
bool GADocNativeImp::CanAppendTo(const GPathName& target) const {
    if (!file_ || !hasSoundXRef_) return false;
    return !GFileSystem::IsSameFile(target, path_) || !file_->GetSharedFile()->IsOutdated();
}

// The file has what was deleted, whatever a section leaves out.
void GADocNativeImp::SaveIncremental(const GPathName& target, const GADocSaveParams& params) {
    Send(GASignalReleaseCaches);
    const int64_t oldLength = file_->GetSize();
    GTemporaryFile section(GSpecialFolder(kFolderTemporary));
    {
        const GProgressStep step(0.9);
        GADocWriter writer(*this, params, GetLastXRefOffset());
        GADeepProcessingStrategy everything;
        writer.SaveDocument(section.GetOutStream(), oldLength - file_->CheckHeader(), everything);
    }
    const std::unique_ptr<GInStream> data = section.NewInStream();
    if (GFileSystem::IsSameFile(target, path_)) {
        AppendToOwnFile(*data);
    } else {
        CopyAndAppend(target, *data);
    }
}

void GADocNativeImp::CopyAndAppend(const GPathName& target, GInStream& section) {
    Replacement file(target);
    GPartialInStream old(std::make_unique<GFileInStream>(file_->GetSharedFile()), 0, file_->GetSize());
    GCopyStream(old, file.GetOutStream());
    GCopyStream(section, file.GetOutStream());
    CheckFileIsWhole();
    file.TakePlace();
}

// Readers begin at the end of a file. So the old end is written again, behind the place for the section, before that is
// filled; to cut it off is the one step that makes the section count. Whenever the power fails, one version is whole.
void GADocNativeImp::AppendToOwnFile(GInStream& section) {
    const int64_t oldLength = file_->GetSize();
    const auto sectionLength = static_cast<int64_t>(GGetStreamLength(section));
    const GBuffer oldEnd = GBuffer("\rstartxref\r") + GBuffer(GetLastXRefOffset()) + "\r%%EOF\r\n";
    GFileBase<PUNIXFileImp> file(path_);
    file.Open(kOpenWrite);
    file.EnsureWritable();
    GFileOutStream out(&file);
    try {
        out.Seek(oldLength + sectionLength);
        out.Write(oldEnd);
        file.SyncToDisk();
        out.Rewind();
        out.Seek(oldLength);
        GCopyStream(section, out);
        file.SyncToDisk();
        file.CutTo(oldLength + sectionLength);
        file.SyncToDisk();
    } catch (...) {
        file.CutTo(oldLength);
        throw;
    }
}

void GADocNativeImp::ReloadAfterSave(const GPathName& target) {
    Reset();
    path_ = target;
    LoadAnew();
    WriteHeaderVersion();
    modified_ = false;
}
