#include "model/content/forms/GOXObjectResource.h"

#include "foundation/streams/GInStream.h"
#include "model/content/forms/GOXObject.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GANumber.h"
#include "visitors/GOVisitGuard.h"

GOXObjectResource::GOXObjectResource(const GOXObjectResource& other, GOCloneStrategy& strategy) : GOResource(other) {
    GAObject stream = other.stream_;
    strategy.ClonePDFObject(stream);
    stream_ = stream.ToStream();
}

GSharedObject<GOResource> GOXObjectResource::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOXObjectResource>(*this, strategy);
}

void GOXObjectResource::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitXObjectResource(*this); });
}

void GOXObjectResource::SetPDFObject(const GAObject& object) {
    stream_ = object.ToStream();
}

GOResource* GOXObjectResource::CreateFromPDFObject(const GAObject& object) const {
    return GOObjectFactory::Get()->GetXObjectResource(object.ToStream());
}

std::unique_ptr<GOXObject> GOXObjectResource::CreateElement() {
    return std::make_unique<GOXObject>(this);
}

int32_t GOXObjectResource::GetLength() const {
    return stream_.GetDict().GetNumber(GNameKey("Length")).GetInt();
}

std::unique_ptr<GInStream> GOXObjectResource::GetDataStream() const {
    return stream_.GetStream(true);
}
