#pragma once

#include <memory>

#include "foundation/memory/GNonCopyable.h"
#include "foundation/streams/GBufferedOutStreamDecorator.h"
#include "platform/files/GFileBase.h"
#include "platform/files/GFileOutStream.h"

class GInStream;

// A new file that only this user can read. It is deleted with this object, unless it took the place of another file.
//
// That is how a document gets a new version: all of it is written beside the old one and is on disk before it takes
// over the name, in one step. Whatever fails, and whenever the power does, one of the two is there and whole.
class GTemporaryFile : GNonCopyable {
  public:
    explicit GTemporaryFile(const GPathName& folder);
    ~GTemporaryFile();

    const GPathName& GetPath() const { return path_; }
    GOutStream& GetOutStream() { return out_; }
    // Over all that was written. Nothing may be written any more.
    std::unique_ptr<GInStream> NewInStream();

    // Drops what was written; a symbolic link with this text stands in its place.
    void BecomeLink(const GPathName& text);

    // The target lies in the same folder; a link there is replaced, not followed. A file keeps its owner and group as
    // far as this user may give them, and everybody who had access to it; anything else gets the permissions of new
    // files.
    void Replace(const GPathName& target) { MoveTo(target, true); }
    // Without replace, a target that exists is a failure.
    void MoveTo(const GPathName& target, bool replace);

  private:
    void TakeOverAccess(const GPathName& target) const;

    GPathName path_;
    GSharedFile file_;
    GFileOutStream direct_;
    GBufferedOutStreamDecorator out_;
};
