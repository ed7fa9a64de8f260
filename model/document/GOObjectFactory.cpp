#include "model/document/GOObjectFactory.h"

#include <vector>

#include "colour/spaces/GODeviceColorSpace.h"
#include "colour/spaces/functions/GOFunction.h"
#include "foundation/memory/GAllocator.h"
#include "foundation/signals/GSignal.h"
#include "model/content/forms/GOFormResource.h"
#include "model/content/forms/GOPSXObject.h"
#include "model/content/state/GOExtGStateResource.h"
#include "model/document/GOObjectFactoryTables.h"
#include "model/document/errors/GOException.h"
#include "model/document/errors/GOHandles.h"
#include "model/document/resources/GOPropertiesResource.h"
#include "model/resources/images/GOImageResource.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

// The factory hears of a lack of memory in the middle of an allocation, perhaps one of its own.
class GOObjectFactory::Listener : GReceiver<GEmptyMessage>, GReceiver<GADoc>, GReceiver<GADocDidSaveMessage> {
  public:
    explicit Listener(GOObjectFactory& factory) : factory_(factory) {
        GReceiver<GEmptyMessage>::Subscribe(kSignalLowMemory);
        GReceiver<GEmptyMessage>::Subscribe(kSignalIdle);
        GReceiver<GADocDidSaveMessage>::Subscribe(GASignalDidSave);
        for (int32_t id : {GASignalDidUndo, GASignalDidRedo, GASignalWillClose, GASignalDidClose}) {
            GReceiver<GADoc>::Subscribe(id);
        }
    }
    void OnMessage(int32_t id, const GADoc& doc) override { factory_.OnDocumentMessage(id, doc); }
    void OnMessage(int32_t, const GADocDidSaveMessage& message) override {
        if (message.flags == 0) factory_.RereadXMPMetadata(message.doc);
    }
    void OnMessage(int32_t id, const GEmptyMessage&) override {
        if (factory_.PurgeUnused() && id == kSignalLowMemory) GAllocator::GetGlobal().SetMemoryReleased(true);
    }

  private:
    GOObjectFactory& factory_;
};

static std::unique_ptr<GOObjectFactory>& GetInstalled() {
    static std::unique_ptr<GOObjectFactory> installed;
    return installed;
}

GOObjectFactory* GOObjectFactory::Get() {
    return GetInstalled().get();
}

void GOObjectFactory::Set(std::unique_ptr<GOObjectFactory> factory) {
    GetInstalled() = std::move(factory);
}

GOObjectFactory::GOObjectFactory()
    : tables_(std::make_unique<Tables>()), listener_(std::make_unique<Listener>(*this)) {}

// Resources may ask the factory for others while they go.
GOObjectFactory::~GOObjectFactory() {
    for (auto& [object, resource] : tables_->resources) resource->ResetState();
    const Tables::Table<GOResource> resources = std::move(tables_->resources);
    const std::vector<GSharedObject<GOResource>> kept = std::move(tables_->keptByOthers);
}

GOResource* GOObjectFactory::GetOrMakeResource(const GAObject& object, GOType kind,
                                               const std::function<GSharedObject<GOResource>()>& make) {
    GOCheckAlive(object);
    GOResource* resource;
    if (auto found = tables_->resources.find(object); found != tables_->resources.end()) {
        resource = found->second.Get();
    } else {
        const Making making(*tables_, object);
        if (!making) return nullptr;
        const GSharedObject<GOResource> made = make();
        if (!made) return nullptr;
        tables_->resources[object] = made;
        resource = made.Get();
    }
    if (!resource->IsKindOf(kind)) throw GAExWrongObjectType();
    return resource;
}

GOFunction* GOObjectFactory::GetOrMakeFunction(const GAObject& object,
                                               const std::function<GSharedObject<GOFunction>()>& make) {
    GOCheckAlive(object);
    if (auto found = tables_->functions.find(object); found != tables_->functions.end()) return found->second.Get();
    const Making making(*tables_, object);
    if (!making) return nullptr;
    const GSharedObject<GOFunction> made = make();
    if (made) tables_->functions[object] = made;
    return made.Get();
}

GOExtGStateResource* GOObjectFactory::GetExtGStateResource(const GADict& dict) {
    return static_cast<GOExtGStateResource*>(
        GetOrMakeResource(dict, GOType::ExtGStateResource, [&] { return new GOExtGStateResource(dict); }));
}

GOPropertiesResource* GOObjectFactory::GetPropertiesResource(const GADict& dict) {
    return static_cast<GOPropertiesResource*>(
        GetOrMakeResource(dict, GOType::PropertiesResource, [&] { return new GOPropertiesResource(dict); }));
}

static GSharedObject<GOResource> MakeXObjectResource(const GAStream& stream) {
    const GADict dict = stream.GetDict();
    const GAName subtype = dict.GetName(GNameKey("Subtype"));
    if (subtype.EqualsText("Image")) return new GOImageResource(stream);
    if (subtype.EqualsText("PS")) return new GOPSXObjectResource(stream);
    if (!subtype.EqualsText("Form")) return new GOXObjectResource(stream);
    if (GAIsName(dict.Get(GNameKey("Subtype2")), "PS")) return new GOPSXObjectResource(stream);
    return new GOFormResource(stream);
}

GOXObjectResource* GOObjectFactory::GetXObjectResource(const GAStream& stream) {
    return static_cast<GOXObjectResource*>(
        GetOrMakeResource(stream, GOType::XObjectResource, [&] { return MakeXObjectResource(stream); }));
}

GOSoftMaskDict* GOObjectFactory::GetSoftMask(const GADict& dict) {
    GOCheckAlive(dict);
    if (auto found = tables_->softMasks.find(dict); found != tables_->softMasks.end()) return found->second.Get();
    Change change(*tables_);
    const GSharedObject<GOSoftMaskDict> mask = new GOSoftMaskDict(dict);
    tables_->softMasks[dict] = mask;
    return mask.Get();
}

static GSharedObject<GOColorSpaceResource> MakeDeviceSpace(GOObjectFactory& factory, const char* family) {
    const GAName name(GADoc::GetDefault(), GNameKey(family), GAStorage::Direct);
    return factory.GetColorSpace(name);
}

GOColorSpaceResource* GOObjectFactory::GetDeviceGray() {
    if (!tables_->deviceGray) tables_->deviceGray = MakeDeviceSpace(*this, "DeviceGray");
    return tables_->deviceGray.Get();
}

GOColorSpaceResource* GOObjectFactory::GetDeviceRGB() {
    if (!tables_->deviceRGB) tables_->deviceRGB = MakeDeviceSpace(*this, "DeviceRGB");
    return tables_->deviceRGB.Get();
}

GOColorSpaceResource* GOObjectFactory::GetDeviceCMYK() {
    if (!tables_->deviceCMYK) tables_->deviceCMYK = MakeDeviceSpace(*this, "DeviceCMYK");
    return tables_->deviceCMYK.Get();
}

// A font's dictionary may go without a Type, and a tiling pattern's stream always goes without a Subtype.
GOResource* GOObjectFactory::GetResource(const GAObject& object) {
    GOCheckAlive(object);
    if (auto found = tables_->resources.find(object); found != tables_->resources.end()) return found->second.Get();

    const GAType type = object.GetType();
    if (type == GAType::Name || type == GAType::Array) return GetColorSpace(object);
    if (type != GAType::Dict && type != GAType::Stream) throw GOSimpleException(kGOUnknownResourceType);

    const GADict dict = type == GAType::Stream ? object.ToStream().GetDict() : object.ToDict();
    const GAObject declared = dict.Get(GNameKey("Type"));
    const auto isDeclared = [&](const char* name) { return GAIsName(declared, name); };
    if (isDeclared("Pattern")) return GetColorSpace(object);
    const bool hasSubtype = dict.Has(GNameKey("Subtype"));
    if (type == GAType::Stream) {
        if (isDeclared("XObject") || hasSubtype) return GetXObjectResource(object.ToStream());
        if (dict.Has(GNameKey("PatternType"))) return GetColorSpace(object);
        if (dict.Has(GNameKey("ShadingType"))) return GetShadingAsResource(object);
        throw GOSimpleException(kGOUnknownResourceType);
    }
    if (isDeclared("ExtGState")) return GetExtGStateResource(object.ToDict());
    if (isDeclared("Font") || hasSubtype) return GetFontAsResource(object.ToDict());
    if (dict.Has(GNameKey("PatternType"))) return GetColorSpace(object);
    if (dict.Has(GNameKey("ShadingType"))) return GetShadingAsResource(object);
    return GetPropertiesResource(object.ToDict());
}

void GOObjectFactory::RegisterResource(GOResource& resource) {
    Change change(*tables_);
    std::erase(tables_->keptByOthers, &resource);
    tables_->resources[resource.GetPDFObject()] = &resource;
}

void GOObjectFactory::RekeyResource(const GAObject& oldObject, const GAObject& newObject) {
    auto found = tables_->resources.find(oldObject);
    if (found == tables_->resources.end()) return;
    Change change(*tables_);
    const GSharedObject<GOResource> resource = found->second;
    tables_->resources.erase(found);
    tables_->resources[newObject] = resource;
}

// Copies of a mask stand on the same dictionary, and only one is known here.
void GOObjectFactory::RekeySoftMask(const GADict& oldDict, GOSoftMaskDict& mask) {
    const auto found = tables_->softMasks.find(oldDict);
    if (found == tables_->softMasks.end() || !(found->second == &mask)) return;
    Change change(*tables_);
    tables_->softMasks[mask.GetDict()] = &mask;
    tables_->softMasks.erase(oldDict);
}

// Held by the table alone, or with it by the list of loaded fonts. The key and the resource's own handle are then all
// that keep its PDF object.
static bool IsUnused(const GAObject& object, const GOResource& resource, const GOFontResourceList& loadedFonts) {
    const int32_t holders = resource.GetRefCount() - (loadedFonts.ContainsFont(resource) ? 1 : 0);
    return holders == 1 && object.GetImp()->GetRefCount() <= 2;
}

// Called when there is no memory: it takes none.
bool GOObjectFactory::PurgeUnused() {
    if (tables_->changes > 0 || tables_->purging) return false;
    struct Purging {
        bool& flag;
        ~Purging() { flag = false; }
    } purging{tables_->purging};
    purging.flag = true;

    const GADoc scratch = GADoc::GetDefault();
    GSignal<GADoc>::Get(GASignalReleaseCaches).Send(scratch);
    bool isAnyGone = false;
    auto& resources = tables_->resources;
    for (auto entry = resources.begin(); entry != resources.end();) {
        const auto current = entry++;
        const auto& [object, resource] = *current;
        if (!GOIsDeadOrOf(object, scratch) || !IsUnused(object, *resource, tables_->loadedFonts)) continue;
        tables_->loadedFonts.Remove(*resource);
        resources.extract(current);
        isAnyGone = true;
    }
    const bool isProgramGone = tables_->fontPrograms.PurgeIdle(scratch);
    return tables_->cmaps.PurgeIdle(scratch) || isProgramGone || isAnyGone;
}

void GOObjectFactory::OnDocumentMessage(int32_t id, const GADoc& doc) {
    if (id == GASignalDidUndo || id == GASignalDidRedo) return RereadXMPMetadata(doc);
    tables_->formManagers.erase(doc.GetObject());
    if (id != GASignalDidClose) return;
    tables_->packets.erase(doc.GetObject());
    TakeKeptByOthers(doc);
}

void GOObjectFactory::RereadXMPMetadata(const GADoc& doc) {
    const auto found = tables_->packets.find(doc.GetObject());
    if (found != tables_->packets.end()) found->second->ReadFromDocument(doc);
}

// Resources let go of one another as they go, and may ask for others: none of that may meet a table half changed.
template <class Table>
static void RemoveDocument(Table& table, const GADoc& doc) {
    std::vector<typename Table::node_type> removed;
    for (auto entry = table.begin(); entry != table.end();) {
        const auto current = entry++;
        if (GOIsDeadOrOf(current->first, doc)) removed.push_back(table.extract(current));
    }
}

std::vector<GSharedObject<GOResource>> GOObjectFactory::TakeKeptByOthers(const GADoc& doc) {
    std::vector<GSharedObject<GOResource>> taken;
    std::erase_if(tables_->keptByOthers, [&](const GSharedObject<GOResource>& resource) {
        const bool isTaken = GOIsDeadOrOf(resource->GetPDFObject(), doc);
        if (isTaken) taken.push_back(resource);
        return isTaken;
    });
    return taken;
}

void GOObjectFactory::ReleaseDocumentObjects(const GADoc& doc) {
    const bool isScratch = doc == GADoc::GetDefault();
    if (isScratch && tables_->purging) return;
    Change change(*tables_);
    tables_->loadedFonts.RemoveDocument(doc);
    std::vector<GSharedObject<GOResource>> resources = TakeKeptByOthers(doc);
    for (const auto& [object, resource] : tables_->resources) {
        if (GOIsDeadOrOf(object, doc)) resources.push_back(resource);
    }
    for (const GSharedObject<GOResource>& resource : resources) resource->ResetState();
    std::vector<GSharedObject<GOSoftMaskDict>> masks;
    for (const auto& [object, mask] : tables_->softMasks) {
        if (GOIsDeadOrOf(object, doc)) masks.push_back(mask);
    }
    for (const GSharedObject<GOSoftMaskDict>& mask : masks) mask->ResetState();
    RemoveDocument(tables_->resources, doc);
    tables_->fontPrograms.RemoveDocument(doc);
    tables_->cmaps.RemoveDocument(doc);
    if (isScratch) {
        tables_->deviceCMYK = nullptr;
        tables_->deviceGray = nullptr;
        tables_->deviceRGB = nullptr;
    }
    RemoveDocument(tables_->functions, doc);
    RemoveDocument(tables_->bookmarks, doc);
    RemoveDocument(tables_->documentParts, doc);
    RemoveDocument(tables_->softMasks, doc);
    for (const GSharedObject<GOResource>& resource : resources) {
        const bool isKept = resource->GetRefCount() > 1 && GOIsAlive(resource->GetPDFObject());
        if (isKept) tables_->keptByOthers.push_back(resource);
    }
}
