#include "pdf/file/saving/GALinearizedWriter.h"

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

}  // namespace

GALinearizedWriter::GALinearizedWriter(GANativeObjectFactory& factory, GASaveTable& table, GAObjectWriter& objects,
                                       const GATrailerEntries& trailer, const std::vector<GAObjectID>& pages)
    : _table(table),
      _objects(objects),
      _trailer(trailer),
      _pages(factory, table, trailer, pages),
      _file(std::make_unique<GTemporaryFile>(GSpecialFolder(kFolderTemporary))) {}

GALinearizedWriter::~GALinearizedWriter() = default;

void GALinearizedWriter::Write(GACountingOutStream& out) {
    AssignObjectNumbers();
    WriteObjects();
    const int64_t parametersPlace = out.GetPosition();
    const int64_t firstXRef = parametersPlace + kParametersLength;
    const int64_t hintsPlace = firstXRef + MakeFirstXRef(0).GetLength();
    MoveObjects(hintsPlace);
    const GBuffer hints = MakeHints();
    MoveObjects(hints.GetLength());
    _places[_parameters] = parametersPlace;
    _places[_hints] = hintsPlace;
    const GBuffer mainXRef = MakeMainXRef(firstXRef);

    out.Write(MakeParameters(hintsPlace, hints.GetLength(), _end, _end + mainXRef.GetLength()));
    out.Write(MakeFirstXRef(_end));
    out.Write(hints);
    GCopyStream(*_file->NewInStream(), out);
    out.Write(mainXRef);
}

void GALinearizedWriter::AssignObjectNumbers() {
    uint32_t last = 0;
    const auto number = [&](const std::vector<GAObjectID>& ids) {
        for (const GAObjectID& id : ids) _table.Find(id)->newID = {++last, 0};
    };
    for (const GALinearizedPages::Page& page : _pages.pages) number(page.own);
    number(_pages.shared);
    number(_pages.others);
    _parameters = ++last;
    number(_pages.document);
    number(_pages.firstPage);
    _hints = ++last;
    for (auto& [id, record] : _table.GetRecords()) {
        if (record.isSkipped) record.newID = _table.Find(record.mergedInto)->newID;
    }
}

void GALinearizedWriter::WriteObjects() {
    _places.resize(_hints + 1);
    GACountingOutStream out(_file->GetOutStream(), 0);
    WriteList(out, _pages.document);
    WriteList(out, _pages.firstPage);
    _firstPageEnd = out.GetPosition();
    for (const GALinearizedPages::Page& page : _pages.pages) WriteList(out, page.own);
    WriteList(out, _pages.shared);
    WriteList(out, _pages.others);
    out.Write("\r");
    _end = out.GetPosition();
}

void GALinearizedWriter::WriteList(GACountingOutStream& out, const std::vector<GAObjectID>& ids) {
    for (const GAObjectID& id : ids) {
        _objects.WriteObject(out, id);
        const GASaveRecord& record = *_table.Find(id);
        _places[record.newID.GetNumber()] = record.place;
    }
}

void GALinearizedWriter::MoveObjects(int64_t distance) {
    for (int64_t& place : _places) place += distance;
    _firstPageEnd += distance;
    _end += distance;
}

GBuffer GALinearizedWriter::MakeHints() {
    GBuffer tables, entries, text;
    GALinearizedHints(_pages, _table, _places, _end).Write(tables, entries);
    GMemoryOutStream memory(text);
    GACountingOutStream out(memory, 0);
    _objects.WriteNewStream(out, _hints, entries, tables);
    return text;
}

// Its length doesn't depend on the offsets.
GBuffer GALinearizedWriter::MakeFirstXRef(int64_t mainXRef) const {
    GBuffer text = GBuffer("xref\r") + GBuffer(_parameters) + " " + GBuffer(_hints - _parameters + 1) + "\r";
    for (uint32_t number = _parameters; number <= _hints; ++number)
        text += GAXRefWriter::FormatLine(_places[number], 0, true);
    text += GBuffer("trailer\r<< /Size ") + GBuffer(_hints + 1) + " /Prev ";
    // As wide as in a line of the table.
    text += GAXRefWriter::FormatLine(mainXRef, 0, true).Substring(0, 10);
    GMemoryOutStream out(text);
    GAXRefWriter::WriteEntries(out, _table, _trailer);
    return text + "\r>>\rstartxref\r0\r%%EOF\r\n";
}

GBuffer GALinearizedWriter::MakeMainXRef(int64_t firstXRef) const {
    GBuffer text = GBuffer("xref\r0 ") + GBuffer(_parameters) + "\r" + GAXRefWriter::FormatLine(0, 65535, false);
    for (uint32_t number = 1; number < _parameters; ++number)
        text += GAXRefWriter::FormatLine(_places[number], 0, true);
    text += GBuffer("trailer\r<< /Size ") + GBuffer(_parameters);
    GMemoryOutStream out(text);
    GAXRefWriter::WriteEntries(out, _table, _trailer);
    return text + "\r>>\rstartxref\r" + GBuffer(firstXRef) + "\r%%EOF\r\n";
}

GBuffer GALinearizedWriter::MakeParameters(int64_t hints, int32_t hintsLength, int64_t mainXRef,
                                           int64_t fileLength) const {
    // The line end before the first entry.
    const int64_t beforeEntries = mainXRef + (GBuffer("xref\r0 ") + GBuffer(_parameters)).GetLength();
    GBuffer text = GBuffer(_parameters) + " 0 obj\r<< /Linearized 1 /L " + GBuffer(fileLength) + " /H [ " +
                   GBuffer(hints) + " " + GBuffer(hintsLength) + " ] /O " +
                   GBuffer(_table.Find(_pages.firstPage[0])->newID.GetNumber()) + " /E " + GBuffer(_firstPageEnd) +
                   " /N " + FormatCount(_pages.pages.size()) + " /T " + GBuffer(beforeEntries) + " >>\rendobj";
    while (text.GetLength() < kParametersLength - 1) text.AppendByte(' ');
    return text + "\r";
}
