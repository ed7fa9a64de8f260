#include "pdf/file/reading/GAXRefParser.h"

#include <memory>
#include <optional>
#include <set>
#include <vector>

#include "foundation/streams/GInStream.h"
#include "pdf/file/reading/GAObjectScanner.h"
#include "pdf/file/reading/GAXRefOriginal.h"
#include "pdf/file/reading/GAXRefScanner.h"
#include "pdf/file/storage/GAPDFFile.h"
#include "pdf/objects/GAException.h"

GAXRefParser::GAXRefParser(GAXRefOriginal& xref)
    : xref_(xref), file_(*xref.GetFile()), headerOffset_(file_.CheckHeader()) {}

void GAXRefParser::ReadXRefChain() {
    std::set<int64_t> read;
    // A hybrid file names two predecessors: that of its cross-reference stream is the newer one.
    std::vector<int64_t> postponed;
    for (int64_t next = file_.FindStartXRef(xref_.GetEndOffset()); next > 0;) {
        if (!read.insert(next).second) throw GASimpleException(kGAErrorNoXRef);
        const int64_t section = next;
        const Links links = ReadSectionWithTrailer(section);
        next = links.previous;
        if (links.xrefStream != 0 && read.insert(links.xrefStream).second) {
            const int64_t newer = ParseXRefStream(links.xrefStream);
            if (newer != 0 && newer != next) {
                postponed.push_back(next);
                next = newer;
            }
        }
        if (next < section) xref_.AddRevisionSection(section);
        while (next <= 0 && !postponed.empty()) {
            if (!read.contains(postponed.back())) next = postponed.back();
            postponed.pop_back();
        }
    }
    if (!xref_.GetTrailer().IsSet()) throw GASimpleException(kGAErrorNoTrailer);
}

GAXRefParser::Links GAXRefParser::ReadSectionWithTrailer(int64_t offset) {
    const std::unique_ptr<GInStream> input = OpenSection(offset);
    GAXRefScanner scanner(*input);
    if (scanner.Next() == GAXRefScanner::Word::Integer) return {0, ParseXRefStream(offset)};
    if (scanner.GetText() != "xref") throw GASimpleException(kGAErrorNoXRef);
    xref_.SetHasXRefTable();
    return ParseTrailer(offset + ParseXRefSection(scanner));
}

int64_t GAXRefParser::ReadSection(int64_t offset) {
    const std::unique_ptr<GInStream> input = OpenSection(offset);
    GAXRefScanner scanner(*input);
    if (scanner.Next() == GAXRefScanner::Word::Integer) return ParseXRefStream(offset);
    if (scanner.GetText() != "xref") throw GASimpleException(kGAErrorNoXRef);
    xref_.SetHasXRefTable();
    return ParseXRefSection(scanner);
}

std::unique_ptr<GInStream> GAXRefParser::OpenSection(int64_t offset) const {
    if (offset < 0 || offset >= file_.GetSize() - headerOffset_) throw GASimpleException(kGAErrorNoXRef);
    return file_.NewPartialInStream(headerOffset_ + offset);
}

int64_t GAXRefParser::ParseXRefSection(GAXRefScanner& scanner) {
    for (;;) {
        const GAXRefScanner::Word word = scanner.Next();
        if (word == GAXRefScanner::Word::Other && scanner.GetText() == "trailer") return scanner.GetPosition();
        if (word != GAXRefScanner::Word::Integer) throw GASimpleException(kGAErrorCorruptXRef);
        const int64_t first = scanner.GetInteger();
        if (scanner.Next() != GAXRefScanner::Word::Integer) throw GASimpleException(kGAErrorCorruptXRef);
        if (scanner.GetInteger() < 0) throw GASimpleException(kGAErrorXRefEntry);
        ParseEntries(scanner, first, scanner.GetInteger());
    }
}

void GAXRefParser::ParseEntries(GAXRefScanner& scanner, int64_t first, int64_t count) {
    if (first < 0 || first > UINT32_MAX) throw GASimpleException(kGAErrorCorruptXRef);
    const auto take = [&] {
        GAXRefScanner::Entry entry;
        return scanner.TakeRegularEntry(entry) ? entry : ParseEntry(scanner);
    };
    const auto add = [&](int64_t number, const GAXRefScanner::Entry& entry) {
        xref_.AddEntry(number, {entry.generation, entry.offset, entry.inUse, false, false});
    };
    int64_t i = 0;
    if (first == 1 && count > 1) {
        const GAXRefScanner::Entry head = take(), next = take();
        // Some writers begin at 1 and still list the head of the free objects, which is object 0.
        const bool isHead = !head.inUse && head.offset == 0 && head.generation == UINT16_MAX;
        if (isHead && next.inUse && HasObject(next.offset, first)) first = 0;
        add(first, head);
        add(first + 1, next);
        i = 2;
    }
    for (; i < count; ++i) add(first + i, take());
}

bool GAXRefParser::HasObject(int64_t offset, int64_t number) const {
    const std::unique_ptr<GInStream> input = file_.NewPartialInStream(headerOffset_ + offset);
    GAObjectScanner scanner(*input);
    return scanner.Next() == GASyntaxToken::Integer && scanner.GetInteger() == number &&
           scanner.Next() == GASyntaxToken::ObjectHeader;
}

GAXRefScanner::Entry GAXRefParser::ParseEntry(GAXRefScanner& scanner) {
    GAXRefScanner::Entry entry;
    if (scanner.Next() != GAXRefScanner::Word::Integer || scanner.GetInteger() < 0)
        throw GASimpleException(kGAErrorXRefEntry);
    entry.offset = scanner.GetInteger();
    if (scanner.Next() != GAXRefScanner::Word::Integer) throw GASimpleException(kGAErrorXRefEntry);
    entry.generation = static_cast<uint16_t>(scanner.GetInteger());
    scanner.Next();
    entry.inUse = scanner.GetText() == "n";
    if (!entry.inUse && scanner.GetText() != "f") throw GASimpleException(kGAErrorXRefEntry);
    return entry;
}
