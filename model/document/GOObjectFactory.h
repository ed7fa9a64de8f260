#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "foundation/memory/GRefCount.h"
#include "model/document/GOTypeMask.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAObject.h"

class GADict;
class GAStream;
class GBuffer;
class GFCMapCID;
class GFFont;
class GInStream;
class GOAnnotation;
class GOBookmark;
class GOColorSpaceResource;
class GODPartNode;
class GODPartTree;
class GOElement;
class GOExtGStateResource;
class GOFontResource;
class GOFunction;
class GOInteractiveFormField;
class GOInteractiveFormManager;
class GOPropertiesResource;
class GOResource;
class GOShadingResource;
class GOSoftMaskDict;
class GOXMPMetadata;
class GOXObjectResource;
class GSampledFunction;
class GString;

enum class GOFontKind : int32_t { MultipleMaster = 1, Type3, Type1, TrueType, Type0CFF, Type0TrueType };

// Multiple-master axes by name.
using GFDesignCoordinates = std::map<std::string, int32_t>;

// Turns PDF objects into model objects, one for each PDF object however many pages, elements and states use it: what is
// derived from a font program, a function or a profile is derived once. What is looked up is lent: who keeps it counts
// it.
//
// A hostile file may name one object as two things, and objects that contain themselves. The second asker for another
// kind gets GAExWrongObjectType, and inside itself an object is nothing.
//
// The members for colour spaces, functions, shadings, fonts, annotations, bookmarks and document parts stand with the
// classes they make.
class GOObjectFactory {
  public:
    GOObjectFactory();
    ~GOObjectFactory();
    GOObjectFactory(const GOObjectFactory&) = delete;
    GOObjectFactory& operator=(const GOObjectFactory&) = delete;

    // Null before the object model's start and after its stop.
    static GOObjectFactory* Get();
    static void Set(std::unique_ptr<GOObjectFactory> factory);

    // Null for what is no colour space. With useSingletons, the names of device spaces give the process-wide spaces.
    GOColorSpaceResource* GetColorSpace(const GAObject& object, bool useSingletons = false);
    GOFontResource* GetFontResource(const GADict& dict);
    GOXObjectResource* GetXObjectResource(const GAStream& stream);
    GOExtGStateResource* GetExtGStateResource(const GADict& dict);
    GOShadingResource* GetShadingResource(const GAObject& object);
    GOPropertiesResource* GetPropertiesResource(const GADict& dict);
    // The resource of whatever kind the object is; GOSimpleException 1111008 when that can't be told.
    GOResource* GetResource(const GAObject& object);

    GOSoftMaskDict* GetSoftMask(const GADict& dict);
    // Null for what is no function.
    GOFunction* GetFunction(const GAObject& object);

    // The element that sh paints.
    std::unique_ptr<GOElement> CreateShadingElement(GOShadingResource& shading);

    GOColorSpaceResource* GetDeviceGray();
    GOColorSpaceResource* GetDeviceRGB();
    GOColorSpaceResource* GetDeviceCMYK();

    // Null for what is no dictionary.
    GOBookmark* GetBookmark(const GAObject& object);
    void RegisterBookmark(GOBookmark& bookmark);
    // With all parts above and below it.
    GSharedObject<GODPartNode> GetDPartNode(const GODPartTree& tree, const GADict& dict);

    // One for each document, until it closes. With load the packet is read when there is none yet; null when the
    // document has none either, unless keepEmpty asks for an empty one. It is read again after a save, an undo and a
    // redo.
    GOXMPMetadata* GetXMPMetadata(const GADoc& doc, bool keepEmpty, bool load);
    GOInteractiveFormManager* GetFormManager(const GADoc& doc);
    // Null for what is no field; see GOInteractiveFormManager.
    GOInteractiveFormField* GetFormField(const GADict& dict);

    // Not shared: the caller owns it.
    std::unique_ptr<GOAnnotation> CreateAnnotation(const GADict& dict);

    // New colour spaces, written into the document as indirect objects.
    GOColorSpaceResource* CreatePatternSpace(const GADoc& doc, GOColorSpaceResource& base);
    GOColorSpaceResource* CreateCalGraySpace(const GADoc& doc);
    GOColorSpaceResource* CreateLabSpace(const GADoc& doc);
    GOColorSpaceResource* CreateIndexedSpace(const GADoc& doc, GOColorSpaceResource& base, int32_t highest,
                                             const GBuffer& lookup);
    GOColorSpaceResource* CreateICCBasedSpace(const GADoc& doc, GInStream& profile, int32_t componentCount,
                                              const std::vector<std::pair<double, double>>& ranges);
    GOFunction* CreateSampledFunction(const GADoc& doc, const GSampledFunction& samples);

    // Enters a resource under its own PDF object, in place of any other.
    void RegisterResource(GOResource& resource);
    void RekeyResource(const GAObject& oldObject, const GAObject& newObject);
    // For a mask that has turned to another dictionary.
    void RekeySoftMask(const GADict& oldDict, GOSoftMaskDict& mask);

    // Fonts. A use kind other than 0 asks that the font's permissions allow that use.
    GOFontKind GetFontKind(const GADict& dict);
    GOFontKind GetType0FontKind(const GADict& dict);
    bool FindInstalledFont(const GString& name, GOFontKind kind, GFFont& font, int32_t useKind = 0,
                           const GFDesignCoordinates* coordinates = nullptr, bool tryAliases = true);
    // Under this very name. font stays as it was when there is none.
    bool FindInstalledFontByKind(GOFontKind kind, const GString& name, GFFont& font,
                                 const GFDesignCoordinates* coordinates = nullptr);
    // Loads the program of a font file once. Of multiple masters it takes the default instance, of a collection the
    // font of that name; font stays as it was when there is none.
    void LoadEmbeddedFontProgram(const GAStream& stream, GFFont& font, const GString& name);
    // For a program that was just written, from that installed font if one is given.
    void CacheFontProgram(const GAStream& stream, const GFFont& font, const GFFont* installed = nullptr);
    // The stream that an installed font was lately written to; not set when none is known.
    GAStream FindWrittenFontProgram(const GADoc& doc, const GFFont& installed);
    // The object is a CMap's stream or the name of a known one. On failure cmap is empty.
    bool LoadEmbeddedCMap(const GAObject& object, GFCMapCID& cmap);
    bool FindCMapByName(const GString& name, GFCMapCID& cmap);
    // Told by font resources whenever they use their font: the 50 used last keep it loaded.
    void TouchFontResource(GOFontResource& font);

    // Forgets what nobody else holds among objects that belong to no file. Answers whether anything went.
    bool PurgeUnused();
    void ReleaseDocumentObjects(const GADoc& doc);

  private:
    struct Tables;
    struct Change;
    struct Making;
    class Listener;

    // The object's resource: the one in the table, or what make makes, which may be null. GAExWrongObjectType when it
    // is of another kind.
    GOResource* GetOrMakeResource(const GAObject& object, GOType kind,
                                  const std::function<GSharedObject<GOResource>()>& make);

    GOFunction* GetOrMakeFunction(const GAObject& object, const std::function<GSharedObject<GOFunction>()>& make);
    GOResource* GetFontAsResource(const GADict& dict);
    GOResource* GetShadingAsResource(const GAObject& object);
    void OnDocumentMessage(int32_t id, const GADoc& doc);
    void RereadXMPMetadata(const GADoc& doc);
    std::vector<GSharedObject<GOResource>> TakeKeptByOthers(const GADoc& doc);
    bool ReadCMap(const GAStream& stream, GFCMapCID& cmap);

    std::unique_ptr<Tables> tables_;
    std::unique_ptr<Listener> listener_;
};
