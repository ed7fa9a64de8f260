#include "fonts/access/finding/GFParsedStreamFactory.h"

#include <freetype/freetype.h>
#include <freetype/ftmm.h>

#include "fonts/access/programs/GFFontCFF.h"
#include "fonts/access/programs/GFFontCollection.h"
#include "fonts/access/programs/GFFontMMType1.h"
#include "fonts/access/programs/GFFontTrueType.h"
#include "fonts/formats/cmaps/GFCMapCID.h"
#include "fonts/formats/cmaps/GFCMapParser.h"
#include "fonts/formats/cmaps/GFCMapUnicode.h"
#include "foundation/streams/GMemoryInStream.h"
#include "platform/files/GFileSystem.h"

constinit std::unique_ptr<GFParsedStreamFactory> GFParsedStreamFactory::instance_;

GFParsedStreamFactory& GFParsedStreamFactory::Get() {
    if (!instance_) instance_.reset(new GFParsedStreamFactory);
    return *instance_;
}

void GFParsedStreamFactory::Destroy() {
    instance_.reset();
}

GSharedObject<GFParsedStreamImp> GFParsedStreamFactory::ParsePath(const GPathName& path) {
    GSharedObject<GFParsedStreamImp> body;
    if (GFileSystem::IsExistingFile(path)) body = Parse(GFFontSource::FromFile(path), {});
    if (!body) body = GMakeShared<GFParsedStreamImp>();
    body->SetSource(path);
    return body;
}

GSharedObject<GFParsedStreamImp> GFParsedStreamFactory::ParsePaths(const GArray<GPathName>& paths) {
    if (paths.GetCount() == 1) return ParsePath(paths[0]);
    bool exist = !paths.IsEmpty();
    for (const GPathName& path : paths) exist = exist && GFileSystem::IsExistingFile(path);
    GSharedObject<GFParsedStreamImp> body;
    if (exist) {
        GArray<GPathName> metrics(paths);
        metrics.RemoveAt(0);
        body = Parse(GFFontSource::FromFile(paths[0]), metrics);
    }
    if (!body) body = GMakeShared<GFParsedStreamImp>();
    body->SetSources(paths);
    return body;
}

GSharedObject<GFParsedStreamImp> GFParsedStreamFactory::ParseStream(GInStream& stream) {
    GSharedObject<GFParsedStreamImp> body;
    try {
        body = Parse(GFFontSource::FromStream(stream), {});
    } catch (const GException&) {
        // The stream can't be read.
    }
    return body ? body : GMakeShared<GFParsedStreamImp>();
}

// Null when the source is neither a font nor a CMap.
GSharedObject<GFParsedStreamImp> GFParsedStreamFactory::Parse(const GFFontSource& source,
                                                              const GArray<GPathName>& metrics) try {
    GFFace face;
    if (OpenFace(source, 0, face) == 0) {
        for (const GPathName& path : metrics) {
            if (face.Attach(path)) return {};
        }
        return CreateFontOrCollection(source, std::move(face));
    }
    if (!metrics.IsEmpty()) return {};
    GFCMapParser parser;
    if (!source.data) return parser.ParseFile(source.path);
    GMemoryInStream stream(source.data);
    return parser.Parse(stream);
} catch (const GException&) {
    return {};
}

GSharedObject<GFParsedStreamImp> GFParsedStreamFactory::CreateFontOrCollection(const GFFontSource& source,
                                                                               GFFace face) {
    FT_Multi_Master axes = {};
    if (FT_HAS_MULTIPLE_MASTERS(face) && FT_Get_Multi_Master(face.Get(), &axes) == 0) {
        return GMakeShared<GFFontMMType1Imp>(source, std::move(face));
    }
    if (face->num_faces > 1) return GMakeShared<GFFontCollectionImp>(source, std::move(face));
    return CreateFontBody(std::move(face));
}

int32_t GFParsedStreamFactory::OpenFace(const GFFontSource& source, int32_t index, GFFace& face) {
    if (const int32_t error = face.Open(library_, source, index)) return error;
    if (face.GetFormat() != GFFaceFormat::CIDType1 || GFHasUsualRunInt(face)) return 0;
    face = {};
    return FT_Err_Unknown_File_Format;
}

GFFace GFParsedStreamFactory::OpenFaceOrThrow(const GFFontSource& source, int32_t index) {
    GFFace face;
    const int32_t error = OpenFace(source, index, face);
    if (error == FT_Err_Unknown_File_Format) throw GFException(kGFFormatNotSupported);
    if (error) throw GFFreeTypeException(error);
    return face;
}

GSharedObject<GFFontImp> GFParsedStreamFactory::CreateFont(const GFFontSource& source, int32_t index) {
    GSharedObject<GFFontImp> font = CreateFontBody(OpenFaceOrThrow(source, index));
    if (!source.data) font->SetSource(source.path);
    return font;
}

GSharedObject<GFFontImp> GFParsedStreamFactory::CreateFontBody(GFFace face) {
    switch (face.GetFormat()) {
        case GFFaceFormat::TrueType:
            return GMakeShared<GFFontTrueTypeImp>(std::move(face));
        case GFFaceFormat::CFF:
            return GMakeShared<GFFontCFFImp>(std::move(face));
        case GFFaceFormat::OpenTypeCFF:
            return GMakeShared<GFFontOTFCFFImp>(std::move(face));
        default:
            return GMakeShared<GFFontType1Imp>(std::move(face));
    }
}

GSharedObject<GFFontType1Imp> GFParsedStreamFactory::CreateMultipleMasterInstance(
    const GFFontSource& source, const GFDesignCoordinates& coordinates) {
    GFFace face = OpenFaceOrThrow(source, 0);
    GFDesignCoordinates complete = coordinates;
    ApplyDesignCoordinates(face, complete);
    GSharedObject<GFFontType1Imp> font = GMakeShared<GFFontType1Imp>(std::move(face), complete);
    if (!source.data) font->SetSource(source.path);
    return font;
}

void GFParsedStreamFactory::ApplyDesignCoordinates(GFFace& face, GFDesignCoordinates& coordinates) {
    FT_MM_Var* axes = nullptr;
    if (FT_Error error = FT_Get_MM_Var(face.Get(), &axes)) throw GFFreeTypeException(error);
    GArray<FT_Long> values;
    for (FT_UInt i = 0; i < axes->num_axis; ++i) {
        // Defaults are in 16.16.
        const auto usual = static_cast<int32_t>(axes->axis[i].def >> 16);
        const char* name = axes->axis[i].name;
        values.Append(name ? coordinates.try_emplace(name, usual).first->second : usual);
    }
    FT_Done_MM_Var(face->glyph->library, axes);
    const auto count = static_cast<FT_UInt>(values.GetCount());
    constexpr FT_Error kNothingChanged = -1;
    const FT_Error error = FT_Set_MM_Design_Coordinates(face.Get(), count, values.GetData());
    if (error && error != kNothingChanged) throw GFFreeTypeException(error);
}
