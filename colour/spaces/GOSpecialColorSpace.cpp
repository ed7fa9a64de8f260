#include "colour/spaces/GOSpecialColorSpace.h"

#include <algorithm>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/GODeviceColorSpace.h"
#include "colour/spaces/functions/GOFunction.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GAName.h"

enum SpecialElement : int32_t { kColorants = 1, kAlternate = 2, kTintTransform = 3 };

GOSpecialColorSpace::GOSpecialColorSpace(const GAObject& array) : GOUniformColorSpace(array) {}
GOSpecialColorSpace::GOSpecialColorSpace(const GOSpecialColorSpace& source, GOCloneStrategy& strategy)
    : GOUniformColorSpace(source, strategy) {}
GOSpecialColorSpace::~GOSpecialColorSpace() = default;

GAArray GOSpecialColorSpace::GetArray() const {
    return GetPDFObject().ToArray();
}

void GOSpecialColorSpace::ForgetDerived() {
    alternate_.Reset();
    tintTransform_.Reset();
    process_.reset();
}

GOColorSpaceResource* GOSpecialColorSpace::GetAlternateSpace() const {
    if (!alternate_) {
        try {
            alternate_ = GOGetComponentSpace(GetArray().Get(kAlternate), kGOAlternateSpaceNotRead);
        } catch (const GAException&) {
            throw GOSimpleException(kGOAlternateSpaceNotRead);
        }
    }
    return alternate_.Get();
}

GOFunction* GOSpecialColorSpace::GetTintTransform() const {
    if (!tintTransform_) {
        try {
            tintTransform_ = GOObjectFactory::Get()->GetFunction(GetArray().Get(kTintTransform));
        } catch (const GAException&) {
            throw GOSimpleException(kGOTintFunctionNotRead);
        }
    }
    return tintTransform_.Get();
}

void GOSpecialColorSpace::PutElement(int32_t index, GAObject value) {
    const GAArray array = GetArray();
    value.CopyToDoc(array.GetDoc(), array.IsInline());
    array.Put(index, value);
}

void GOSpecialColorSpace::SetAlternateSpace(GOColorSpaceResource& space) {
    try {
        PutElement(kAlternate, space.GetPDFObject());
    } catch (const GException&) {
        throw GOSimpleException(kGOAlternateSpaceNotSet);
    }
    alternate_.Reset();
}

void GOSpecialColorSpace::SetTintTransform(GOFunction& function) {
    try {
        PutElement(kTintTransform, function.GetPDFObject());
    } catch (const GAException&) {
        throw GOSimpleException(kGOTintFunctionNotSet);
    }
    tintTransform_.Reset();
}

std::unique_ptr<GOColor> GOSpecialColorSpace::ToBaseColorResolved(const GOColorValue& value) const {
    if (value.GetComponentCount() != GetComponentCount()) return nullptr;
    GOFunction* transform = GetTintTransform();
    if (!transform) return nullptr;
    GArray<double> tints, components;
    value.GetComponents(tints);
    transform->Evaluate(tints, components);
    return GOColor(GetAlternateSpace(), std::make_unique<GOColorNValue>(components)).ResolveToBase();
}

static int32_t FindProcessInk(const GBuffer& name, bool& isKnown) {
    static constexpr std::string_view inks[] = {"Cyan", "Magenta", "Yellow", "Black"};
    const auto ink = std::find(std::begin(inks), std::end(inks), name.GetView());
    isKnown = ink != std::end(inks) || name.GetView() == "None";
    return ink != std::end(inks) ? static_cast<int32_t>(ink - inks) : -1;
}

const GOProcessColorants& GOSpecialColorSpace::GetProcessColorants() const {
    if (process_) return *process_;
    GArray<GBuffer> names;
    GetColorantNames(names);
    GOProcessColorants process;
    process.isProcessOnly = true;
    for (const GBuffer& name : names) {
        process.indices.Append(FindProcessInk(name, process.isProcessOnly));
        if (!process.isProcessOnly) {
            process.indices.RemoveAll();
            break;
        }
    }
    process.isPlainCMYK = process.indices == GArray<int32_t>{0, 1, 2, 3};
    return process_.emplace(std::move(process));
}

GSharedObject<GOResource> GOSeparationSpace::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOSeparationSpace>(*this, strategy);
}

std::unique_ptr<GOColorValue> GOSeparationSpace::AdoptValue(std::unique_ptr<GOColorValue> value) const {
    return GOAdoptAs<GOTintValue>(std::move(value));
}

void GOSeparationSpace::ClampValue(GOColorValue& value) const {
    GOClampToUnit(value);
}

void GOSeparationSpace::GetColorantName(GBuffer& name) const {
    try {
        name = GetArray().GetName(kColorants).GetName();
    } catch (const GAException&) {
        throw GOSimpleException(kGOColorantNamesNotRead);
    }
}

void GOSeparationSpace::SetColorantName(const GBuffer& name) {
    try {
        const GAArray array = GetArray();
        array.Put(kColorants, GAName(array.GetDoc(), name, GAStorage::Direct));
    } catch (const GAException&) {
        throw GOSimpleException(kGOColorantNamesNotSet);
    }
    ForgetColorants();
}

void GOSeparationSpace::GetColorantNames(GArray<GBuffer>& names) const {
    GBuffer name;
    GetColorantName(name);
    names.RemoveAll();
    names.Append(std::move(name));
}

void GOSeparationSpace::SetColorantNames(const GArray<GBuffer>& names) {
    if (names.GetCount() != 1) throw GOSimpleException(kGOColorantNamesNotSet);
    SetColorantName(names[0]);
}

bool GOSeparationSpace::RenameColorants(const GOColorantNames& names) {
    GBuffer name;
    try {
        GetColorantName(name);
    } catch (const GAException&) {
        throw GOSimpleException(kGOColorantNamesNotSet);
    }
    const GBuffer* newName = names.Find(name);
    if (newName) SetColorantName(*newName);
    return newName;
}

GOColorSpaceResource* GOSeparationSpace::GetColorantSpace(const GBuffer& name) {
    GBuffer own;
    GetColorantName(own);
    return own == name ? this : nullptr;
}
