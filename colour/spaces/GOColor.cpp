#include "colour/spaces/GOColor.h"

#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"

namespace {

std::unique_ptr<GOColorValue> CloneValue(const GOColorValue* value) {
    return value ? value->Clone() : nullptr;
}

std::unique_ptr<GOColorValue> Adopt(const GOColorSpaceResource* space, std::unique_ptr<GOColorValue> value) {
    return space && value ? space->AdoptValue(std::move(value)) : nullptr;
}

}  // namespace

GOColor::GOColor(GOColorSpaceResource* space, std::unique_ptr<GOColorValue> value) {
    Set(space, std::move(value));
}

GOColor::GOColor(const GOColor& other)
    : space_(other.space_), value_(CloneValue(other.value_.get())), isInherited_(other.isInherited_) {}

GOColor::GOColor(const GOColor& other, GOCloneStrategy& strategy) {
    if (!other.space_) return;
    const GSharedObject<GOResource> space = strategy.CloneResource(other.space_.Get());
    Set(static_cast<GOColorSpaceResource*>(space.Get()), CloneValue(other.value_.get()));
    isInherited_ = other.isInherited_;
}

GOColor::~GOColor() = default;

GOColor& GOColor::operator=(const GOColor& other) {
    if (this != &other) {
        value_ = CloneValue(other.value_.get());
        space_ = other.space_;
        isInherited_ = other.isInherited_;
    }
    return *this;
}

void GOColor::Set(GOColorSpaceResource* space, std::unique_ptr<GOColorValue> value) {
    value_ = Adopt(space, std::move(value));
    space_ = GSharedObject<GOColorSpaceResource>(space);
    isInherited_ = false;
}

void GOColor::SetColorSpace(GOColorSpaceResource* space) {
    Set(space, std::move(value_));
}

void GOColor::SetValue(std::unique_ptr<GOColorValue> value) {
    value_ = Adopt(space_.Get(), std::move(value));
    isInherited_ = false;
}

bool GOColor::operator==(const GOColor& other) const {
    if (static_cast<bool>(space_) != static_cast<bool>(other.space_)) return false;
    if (static_cast<bool>(value_) != static_cast<bool>(other.value_)) return false;
    if (value_ && !value_->IsEqual(*other.value_)) return false;
    return space_ == other.space_ || space_->IsSameSpace(*other.space_);
}

std::unique_ptr<GOColor> GOColor::GetBaseColor() const {
    if (!space_) return nullptr;
    const GOColorSpaceType type = space_->GetType();
    if (type == GOColorSpaceType::TilingPattern) return nullptr;
    if (!value_ || type == GOColorSpaceType::ShadingPattern) return std::make_unique<GOColor>(space_->GetBaseSpace());
    if (space_->IsUniform()) return space_->ToBaseColor(*value_);
    if (type != GOColorSpaceType::UncoloredTilingPattern) return nullptr;
    return std::make_unique<GOColor>(space_->GetBaseSpace(), value_->Clone());
}

std::unique_ptr<GOColor> GOColor::ResolveToBase() const {
    if (!value_ || !space_) return nullptr;
    if (space_->GetType() == GOColorSpaceType::UncoloredTilingPattern) {
        return GOColor(space_->GetBaseSpace(), value_->Clone()).ResolveToBase();
    }
    return space_->IsUniform() ? space_->ToBaseColorResolved(*value_) : nullptr;
}

GOColorState::GOColorState()
    : stroke_(GOObjectFactory::Get()->GetDeviceGray(), std::make_unique<GOTintValue>()), fill_(stroke_) {}

GOColorState::GOColorState(const GOColorState& other, GOCloneStrategy& strategy)
    : stroke_(other.stroke_, strategy), fill_(other.fill_, strategy) {}

std::unique_ptr<GOColorState> GOColorState::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOColorState>(*this, strategy);
}
