#include "pdf/file/repair/GAXRefRepair.h"

#include <algorithm>
#include <ranges>
#include <string>
#include <string_view>

#include "foundation/GLimits.h"
#include "foundation/containers/GArray.h"
#include "foundation/messages/GDataDamage.h"
#include "foundation/streams/GInStream.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/reading/GANativeObjectParser.h"
#include "pdf/file/reading/GANativeXRefParser.h"
#include "pdf/file/reading/GAObjectStream.h"
#include "pdf/file/reading/GAXRefOriginal.h"
#include "pdf/file/repair/GAFoundSections.h"
#include "pdf/file/repair/GARawFileScanner.h"
#include "pdf/file/storage/GAPDFFile.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GADictNativeImp.h"
#include "pdf/objects/values/GAValues.h"

namespace {

using State = GARawObjectReader::State;

constexpr std::string_view kCatalog = "/Catalog";

}  // namespace

struct GAXRefRepair::Scan {
    explicit Scan(GAPDFFile& file) : scanner(file), reader(scanner.GetWindow()) {}

    GARawFileScanner scanner;
    GARawObjectReader reader;
    GAFoundSections sections;
    int64_t bytesToReread = scanner.GetWindow().GetFileSize() * kMaxRescans;
};

GAXRefRepair::GAXRefRepair(GADocNativeImp& doc, GAPDFFile& file)
    : doc_(doc), file_(file), headerOffset_(file.CheckHeader()) {
    using Event = GARawFileScanner::Event;
    Scan scan(file);
    for (Event event = scan.scanner.Next(); event != Event::EndOfFile; event = scan.scanner.Next()) {
        if (event == Event::ObjectHeader) {
            ReadObject(scan);
        } else if (event == Event::Trailer) {
            ReadTrailer(scan);
        } else {
            scan.sections.AddTable(scan.scanner.GetStart() - headerOffset_);
        }
    }
    sections_ = scan.sections.GetNewestFirst();
    trailer_ = ParseTrailer(scan.sections.GetTrailer(sections_.empty() ? 0 : sections_.front()));
}

GAXRefRepair::~GAXRefRepair() = default;

void GAXRefRepair::ReadTrailer(Scan& scan) {
    const int64_t position = scan.scanner.GetPosition();
    const GARawObjectReader::Object trailer = scan.reader.ReadObjectAt(position);
    if (!trailer.hasDict || trailer.state == State::Cut) return;
    if (trailer.state == State::Unreadable) return NoteFailure(kGAContextInvalidTrailer, {scan.scanner.GetStart()});
    scan.sections.AddTrailer(position - headerOffset_, trailer);
}

void GAXRefRepair::ReadObject(Scan& scan) {
    GARawFileScanner& scanner = scan.scanner;
    scan.sections.EndTable();
    if (scanner.GetNumber() > kMaxObjectNumber || scanner.GetGeneration() > UINT16_MAX) return;
    const GAObjectID id{static_cast<uint32_t>(scanner.GetNumber()), static_cast<uint16_t>(scanner.GetGeneration())};
    const GARawObjectReader::Object object = scan.reader.ReadObjectAt(scanner.GetPosition());
    if (object.state == State::Unreadable) {
        NoteFailure(kGAContextInvalidObject, {id.word, id.generation, scanner.GetStart()});
    } else if (object.state != State::Cut) {
        NoteObject(id, scanner.GetStart() - headerOffset_, object, scan);
    }
    // An object that doesn't end where it should may have swallowed others.
    if (object.state != State::Complete) scan.bytesToReread -= object.end - scanner.GetPosition();
    if (object.state == State::Complete || scan.bytesToReread < 0) scanner.SeekTo(object.end);
}

void GAXRefRepair::NoteObject(const GAObjectID& id, int64_t offset, const GARawObjectReader::Object& object,
                              Scan& scan) {
    objects_.Put(id, offset);
    if (object.HasType("Catalog")) catalogs_.push_back(id);
    if (object.HasType("ObjStm")) objectStreams_.push_back({id, offset});
    if (object.HasType("XRef")) scan.sections.AddXRefStream(offset, object);
    if (object.Has(GARawObjectReader::kLinearized)) scan.sections.SetLinearized();
}

// The first failure is the one to report.
void GAXRefRepair::NoteFailure(int32_t context, std::initializer_list<int64_t> arguments) {
    if (!failure_) failure_ = std::make_exception_ptr(GAMakeParserError(context, arguments));
}

// An empty dictionary when there is none.
GADict GAXRefRepair::ParseTrailer(int64_t position) const {
    GSharedObject<GAObjectNativeImp> object;
    try {
        if (position >= 0) object = GANativeObjectParser(*file_.NewPartialInStream(headerOffset_ + position)).Parse();
    } catch (const GASimpleException&) {
        // As if there were none.
    }
    if (object && object->GetType() == GAType::Stream) {
        object->AttachToDoc(doc_.GetLink());
        return GAStream(object->AsStream()).GetDict();
    }
    if (!object || object->GetType() != GAType::Dict) object = new GADictNativeImp;
    object->AttachToDoc(doc_.GetLink());
    // The mark of the trailer, which has no number and still is a container.
    object->SetObjectNumber({GAObjectID::kNumberMask, 0});
    return GADict(object->AsDict());
}

void GAXRefRepair::Check() const {
    if (failure_) std::rethrow_exception(failure_);
}

std::unique_ptr<GAXRefOriginal> GAXRefRepair::NewXRef() const {
    auto xref = std::make_unique<GAXRefOriginal>(file_);
    xref->SetTrailer(trailer_);
    return xref;
}

std::unique_ptr<GAXRefOriginal> GAXRefRepair::BuildXRefFromSections() const {
    if (sections_.empty()) return nullptr;
    std::unique_ptr<GAXRefOriginal> xref = NewXRef();
    try {
        GANativeXRefParser parser(doc_, *xref);
        for (const int64_t section : sections_) parser.ReadSection(section);
        xref->RelocateEntries(objects_);
        if (!KnowsObjectStreams(*xref)) return nullptr;
    } catch (const GException& failure) {
        GPassOnUnlessDamage(failure);
        return nullptr;
    }
    ListObjects(*xref);
    return xref;
}

// Sections are missing when nothing is said to lie in an object stream that is there.
bool GAXRefRepair::KnowsObjectStreams(const GAXRefOriginal& xref) const {
    GArray<GAObjectID> known;
    xref.GetObjectStreams(known);
    return std::ranges::all_of(objectStreams_, [&](const FoundStream& container) {
        return std::binary_search(known.begin(), known.end(), container.id);
    });
}

std::unique_ptr<GAXRefOriginal> GAXRefRepair::BuildScanOnlyXRef() const {
    std::unique_ptr<GAXRefOriginal> xref = NewXRef();
    ListObjects(*xref);
    xref->SetHasXRefTable();
    return xref;
}

// Adds the objects of which nothing is said yet.
void GAXRefRepair::ListObjects(GAXRefOriginal& xref) const {
    for (const auto& [id, offset] : objects_)
        xref.AddEntry(id.GetNumber(), {id.generation, offset, true, false, false});
}

std::unique_ptr<GAXRefOriginal> GAXRefRepair::BuildXRefWithObjectStreams() const {
    if (objectStreams_.empty()) return nullptr;
    std::unique_ptr<GAXRefOriginal> xref = NewXRef();
    int32_t bytesLeft = kMaxObjectListBytes;
    for (const FoundStream& container : std::views::reverse(objectStreams_)) ListMembers(container, bytesLeft, *xref);
    ListObjects(*xref);
    return xref;
}

void GAXRefRepair::ListMembers(const FoundStream& container, int32_t& bytesLeft, GAXRefOriginal& xref) const {
    const int64_t* const place = objects_.Find(container.id);
    if (container.id.generation != 0 || !place || *place != container.offset) return;
    try {
        const GAStream stream = doc_.GetNativeFactory().LoadObject(container.id).ToStream();
        for (const GAObjectStream::Member& member : GAObjectStream::ReadMembers(stream, bytesLeft)) {
            // A later object of that name may lie outside.
            const int64_t* const other = objects_.Find({member.number, 0});
            if (other && *other > container.offset) continue;
            xref.AddEntry(member.number, {.generation = static_cast<uint16_t>(member.index),
                                          .offset = container.id.GetNumber(),
                                          .inUse = true,
                                          .compressed = true,
                                          .fromStream = true});
        }
    } catch (const GException& failure) {
        GPassOnUnlessDamage(failure);
        // Its objects are lost.
    }
}

bool GAXRefRepair::GetLastCatalog(GAObjectID& id) {
    if (!catalogs_.empty()) {
        id = catalogs_.back();
        return true;
    }
    for (const FoundStream& container : std::views::reverse(objectStreams_)) {
        try {
            const GAStream stream = doc_.GetNativeFactory().LoadObject(container.id).ToStream();
            if (!HasCatalog(stream)) continue;
            id = {GAObjectStream(stream).FindObjectWith(kCatalog), 0};
            return id.GetNumber() != 0;
        } catch (const GException& failure) {
            GPassOnUnlessDamage(failure);
            // The others may have it.
        }
    }
    return false;
}

bool GAXRefRepair::HasCatalog(const GAStream& objectStream) {
    constexpr int32_t kBlock = 65536;
    const std::unique_ptr<GInStream> data = objectStream.GetStream(true);
    std::string text;
    for (GBuffer block; bytesToSearch_ > 0 && data->Read(block, kBlock) > 0; bytesToSearch_ -= block.GetLength()) {
        // With the end of the last block, for a word that lies across.
        text.erase(0, text.size() - std::min(text.size(), kCatalog.size()));
        text += block.GetView();
        if (text.find(kCatalog) != std::string::npos) return true;
    }
    return false;
}

std::optional<int64_t> GAXRefRepair::FindObject(const GAObjectID& id) const {
    const int64_t* const offset = objects_.Find(id);
    return offset ? std::optional(headerOffset_ + *offset) : std::nullopt;
}

std::unique_ptr<GInStream> GAXRefRepair::OpenObjectStream(const GAObjectID& id) const {
    const std::optional<int64_t> offset = FindObject(id);
    return offset ? file_.NewPartialInStream(*offset) : nullptr;
}
