#include "pdf/file/saving/GALinearizedWriter.h"

#include <algorithm>

#include "foundation/streams/GInStream.h"
#include "foundation/streams/GMemoryOutStream.h"
#include "pdf/file/saving/GALinearizedHints.h"
#include "pdf/file/saving/GAXRefWriter.h"
#include "platform/files/GCopyStream.h"
#include "platform/files/GSpecialFolder.h"
#include "platform/files/GTemporaryFile.h"

namespace {

// Room for numbers of any size.
constexpr int32_t kParametersLength = 280;

GBuffer FormatCount(size_t count) {
    return GBuffer(static_cast<int64_t>(count));
}

// Spaces and a line end take what is left of the room for the text.
GBuffer FillLine(GBuffer text, int32_t room) {
    while (text.GetLength() < room - 1) text.AppendByte(' ');
    return text + "\r";
}

}  // namespace

GALinearizedWriter::GALinearizedWriter(GANativeObjectFactory& factory, GASaveTable& table, GAObjectWriter& objects,
                                       const GATrailerEntries& trailer, const std::vector<GAObjectID>& pages)
    : table_(table),
      objects_(objects),
      trailer_(trailer),
      pages_(factory, table, trailer, pages),
      file_(std::make_unique<GTemporaryFile>(GSpecialFolder(kFolderTemporary))) {}

GALinearizedWriter::~GALinearizedWriter() = default;

void GALinearizedWriter::Write(GACountingOutStream& out) {
    AssignObjectNumbers();
    WriteObjects();
    const int64_t parametersPlace = out.GetPosition();
    const int64_t firstXRef = parametersPlace + kParametersLength;
    const int32_t firstXRefLength =
        MakeXRef(parameters_, hints_ + 1, GAXRefWriter::kLargestTableOffset, 0).GetLength() + 1;
    const int64_t hintsPlace = firstXRef + firstXRefLength;
    MoveObjects(hintsPlace);
    const GBuffer hints = MakeHints();
    MoveObjects(hints.GetLength());
    places_[parameters_] = parametersPlace;
    places_[hints_] = hintsPlace;
    const GBuffer mainXRef = MakeXRef(0, parameters_, 0, firstXRef);

    out.Write(MakeParameters(hintsPlace, hints.GetLength(), end_, end_ + mainXRef.GetLength()));
    out.Write(FillLine(MakeXRef(parameters_, hints_ + 1, end_, 0), firstXRefLength));
    out.Write(hints);
    GCopyStream(*file_->NewInStream(), out);
    out.Write(mainXRef);
}

void GALinearizedWriter::AssignObjectNumbers() {
    uint32_t last = 0;
    const auto number = [&](const std::vector<GAObjectID>& ids) {
        for (const GAObjectID& id : ids) table_.Find(id)->newID = {++last, 0};
    };
    for (const GALinearizedPages::Page& page : pages_.pages) number(page.own);
    number(pages_.shared);
    number(pages_.others);
    parameters_ = ++last;
    number(pages_.document);
    number(pages_.firstPage);
    hints_ = ++last;
    for (auto& [id, record] : table_.GetRecords()) {
        if (record.isSkipped) record.newID = table_.Find(record.mergedInto)->newID;
    }
}

void GALinearizedWriter::WriteObjects() {
    places_.resize(hints_ + 1);
    GACountingOutStream out(file_->GetOutStream(), 0);
    WriteList(out, pages_.document);
    WriteList(out, pages_.firstPage);
    firstPageEnd_ = out.GetPosition();
    for (const GALinearizedPages::Page& page : pages_.pages) WriteList(out, page.own);
    WriteList(out, pages_.shared);
    WriteList(out, pages_.others);
    out.Write("\r");
    end_ = out.GetPosition();
}

void GALinearizedWriter::WriteList(GACountingOutStream& out, const std::vector<GAObjectID>& ids) {
    for (const GAObjectID& id : ids) {
        objects_.WriteObject(out, id);
        const GASaveRecord& record = *table_.Find(id);
        places_[record.newID.GetNumber()] = record.place;
    }
}

void GALinearizedWriter::MoveObjects(int64_t distance) {
    for (int64_t& place : places_) place += distance;
    firstPageEnd_ += distance;
    end_ += distance;
}

GBuffer GALinearizedWriter::MakeHints() {
    GBuffer tables, entries, text;
    GALinearizedHints(pages_, table_, places_, end_).WriteHintStreamData(tables, entries);
    GMemoryOutStream memory(text);
    GACountingOutStream out(memory, 0);
    objects_.WriteNewStream(out, hints_, entries, tables);
    return text;
}

// The objects from number first to before end; previous and start as for GAXRefWriter.
GBuffer GALinearizedWriter::MakeXRef(uint32_t first, uint32_t end, int64_t previous, int64_t start) const {
    GAXRefWriter xref(table_, nullptr, previous);
    if (first == 0) xref.AddFreeEntries();
    for (uint32_t number = std::max(first, 1u); number < end; ++number) xref.AddInUse({number, 0}, places_[number]);
    GBuffer text;
    GMemoryOutStream out(text);
    xref.WriteXRefTable(out, start, trailer_);
    return text;
}

GBuffer GALinearizedWriter::MakeParameters(int64_t hints, int32_t hintsLength, int64_t mainXRef,
                                           int64_t fileLength) const {
    // The line end before the first entry.
    const int64_t beforeEntries = mainXRef + (GBuffer("xref\r0 ") + GBuffer(parameters_)).GetLength();
    const GBuffer text = GBuffer(parameters_) + " 0 obj\r<< /Linearized 1 /L " + GBuffer(fileLength) + " /H [ " +
                         GBuffer(hints) + " " + GBuffer(hintsLength) + " ] /O " +
                         GBuffer(table_.Find(pages_.firstPage[0])->newID.GetNumber()) + " /E " +
                         GBuffer(firstPageEnd_) + " /N " + FormatCount(pages_.pages.size()) + " /T " +
                         GBuffer(beforeEntries) + " >>\rendobj";
    return FillLine(text, kParametersLength);
}
