#pragma once

#include <memory>

#include "fonts/access/programs/GFFontType1.h"
#include "fonts/access/programs/GFFreeType.h"

// The loader: turns files and streams into fonts, collections and CMaps. It exists from its first use to Destroy; fonts
// may outlive it.
class GFParsedStreamFactory {
  public:
    // Throws GFFreeTypeException when FreeType can't be started.
    static GFParsedStreamFactory& Get();
    static void Destroy();

    // These never fail: what is neither a font nor a CMap becomes a body of the kind "Unknown". Of several paths, the
    // first one is a font, and the others hold its metrics.
    GSharedObject<GFParsedStreamImp> ParsePath(const GPathName& path);
    GSharedObject<GFParsedStreamImp> ParsePaths(const GArray<GPathName>& paths);
    GSharedObject<GFParsedStreamImp> ParseStream(GInStream& stream);

    // One font of a source. Throws 700022 when the source isn't one, GFFreeTypeException when it is damaged.
    GSharedObject<GFFontImp> CreateFont(const GFFontSource& source, int32_t index);
    GSharedObject<GFFontImp> CreateFontBody(GFFace face);
    GSharedObject<GFFontType1Imp> CreateMultipleMasterInstance(const GFFontSource& source,
                                                               const GFDesignCoordinates& coordinates);
    // Completes the coordinates with the defaults of the font's axes.
    static void ApplyDesignCoordinates(GFFace& face, GFDesignCoordinates& coordinates);

  private:
    GFParsedStreamFactory() : library_(GFStartFreeType()) {}

    // FreeType's error code, or 0.
    int32_t OpenFace(const GFFontSource& source, int32_t index, GFFace& face);
    GFFace OpenFaceOrThrow(const GFFontSource& source, int32_t index);
    GSharedObject<GFParsedStreamImp> Parse(const GFFontSource& source, const GArray<GPathName>& metrics);
    GSharedObject<GFParsedStreamImp> CreateFontOrCollection(const GFFontSource& source, GFFace face);

    static std::unique_ptr<GFParsedStreamFactory> instance_;

    std::shared_ptr<GFFreeTypeLibrary> library_;
};
