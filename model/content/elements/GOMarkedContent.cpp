#include "model/content/elements/GOMarkedContent.h"

#include <utility>
#include <vector>

#include "model/content/clips/GOClippingObject.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/values/GANull.h"

GOMarkProperties::GOMarkProperties(const GOMarkProperties& other, GOCloneStrategy& strategy)
    : tag_(other.tag_), inline_(other.inline_) {
    GSharedObject<GOResource> resource = strategy.CloneResource(other.resource_.Get());
    resource_ = static_cast<GOPropertiesResource*>(resource.Get());
    if (inline_.IsSet()) strategy.ClonePDFObject(inline_);
}

bool GOMarkProperties::HasProperties() const {
    return resource_ || inline_.IsSet();
}

GAObject GOMarkProperties::GetProperties() const {
    if (resource_) return resource_->GetPDFObject();
    return inline_.IsSet() ? inline_ : GANull();
}

void GOMarkProperties::SetProperties(const GAObject& properties) {
    if (!properties.IsSet() || properties.GetType() != GAType::Dict) return SetPropertiesResource(nullptr);
    if (!properties.IsInline()) {
        return SetPropertiesResource(GOObjectFactory::Get()->GetPropertiesResource(properties.ToDict()));
    }
    resource_.Reset();
    inline_ = properties;
}

void GOMarkProperties::SetPropertiesResource(GOPropertiesResource* resource) {
    resource_ = resource;
    inline_.Reset();
}

bool GOMarkProperties::operator==(const GOMarkProperties& other) const {
    if (!(tag_ == other.tag_) || inline_.IsSet() != other.inline_.IsSet()) return false;
    return inline_.IsSet() ? inline_.IsEquivalent(other.inline_) : resource_ == other.resource_;
}

GOMarkedContentProperty::GOMarkedContentProperty(const GBuffer& tag, const GAObject& properties)
    : GOMarkProperties(tag) {
    SetProperties(properties);
}

GOMarkedContentProperty::GOMarkedContentProperty(const GBuffer& tag, GOPropertiesResource* resource)
    : GOMarkProperties(tag) {
    SetPropertiesResource(resource);
}

GOMarkedContentProperty::GOMarkedContentProperty(const GOMarkedContentProperty& other, GOCloneStrategy& strategy)
    : GOMarkProperties(other, strategy), original_(&other.GetOriginal()) {}

bool GOMarkedContentProperty::IsSameSequence(const GOMarkedContentProperty& other) const {
    return this == &other || (&GetOriginal() == &other.GetOriginal() && *this == other);
}

// One item, and all that lies outside it.
class GOMarkedContentState::Link : public GRefCount, public GFastAllocatable {
  public:
    Link(GOMarkedContentProperty* newItem, const GSharedObject<Link>& newOuter)
        : item(newItem), outer(newOuter), count(newOuter ? newOuter->count + 1 : 1) {}
    // Lets go of the outer links one by one, which recursion would do on the stack.
    ~Link() override {
        while (outer && outer->GetRefCount() == 1) {
            GSharedObject<Link> next;
            next.Swap(outer->outer);
            outer = std::move(next);
        }
    }

    const GSharedObject<GOMarkedContentProperty> item;
    GSharedObject<Link> outer;
    const int32_t count;
};

GOMarkedContentState::GOMarkedContentState() = default;
GOMarkedContentState::GOMarkedContentState(const GOMarkedContentState& other) = default;
GOMarkedContentState::~GOMarkedContentState() = default;

GOMarkedContentState::GOMarkedContentState(const GArray<GSharedObject<GOMarkedContentProperty>>& items) {
    SetItems(items);
}

GSharedObject<GOMarkedContentState> GOMarkedContentState::Clone(GOCloneStrategy& strategy) const {
    GOMarkedContentCopies* copies = strategy.GetMarkedContentCopies();
    return copies ? copies->Clone(*this) : GOMarkedContentCopies(strategy).Clone(*this);
}

int32_t GOMarkedContentState::GetCount() const {
    return innermost_ ? innermost_->count : 0;
}

GOMarkedContentProperty* GOMarkedContentState::GetInnermost() const {
    return innermost_ ? innermost_->item.Get() : nullptr;
}

GArray<GSharedObject<GOMarkedContentProperty>> GOMarkedContentState::GetItems() const {
    GArray<GSharedObject<GOMarkedContentProperty>> items;
    items.SetCount(GetCount());
    for (const Link* link = innermost_.Get(); link; link = link->outer.Get()) items[link->count - 1] = link->item;
    return items;
}

void GOMarkedContentState::AppendItem(GOMarkedContentProperty* item) {
    innermost_ = GSharedObject<Link>(new Link(item, innermost_));
}

void GOMarkedContentState::SetItems(const GArray<GSharedObject<GOMarkedContentProperty>>& items) {
    innermost_.Reset();
    for (const GSharedObject<GOMarkedContentProperty>& item : items) AppendItem(item.Get());
}

GOMarkedContentCopies::GOMarkedContentCopies(GOCloneStrategy& strategy)
    : strategy_(strategy), outer_(std::exchange(strategy.markedContentCopies_, this)) {}

GOMarkedContentCopies::~GOMarkedContentCopies() {
    strategy_.markedContentCopies_ = outer_;
}

GSharedObject<GOMarkedContentState> GOMarkedContentCopies::Clone(const GOMarkedContentState& state) {
    std::vector<const Link*> missing;
    const Link* link = state.innermost_.Get();
    for (; link && !links_.contains(link); link = link->outer.Get()) missing.push_back(link);

    auto clone = GMakeShared<GOMarkedContentState>();
    if (link) clone->innermost_ = links_[link];
    for (; !missing.empty(); missing.pop_back()) {
        const GOMarkedContentProperty& original = *missing.back()->item;
        GSharedObject<GOMarkedContentProperty>& item = items_[&original];
        if (!item) item = new GOMarkedContentProperty(original, strategy_);
        clone->AppendItem(item.Get());
        links_[missing.back()] = clone->innermost_;
    }
    return clone;
}

GSharedObject<GOClippingObject> GOMarkedContentCopies::CloneClip(GOClippingObject* clip, GOCloneStrategy& strategy) {
    GOMarkedContentCopies* const copies = strategy.GetMarkedContentCopies();
    if (!copies) return strategy.CloneObject(clip);
    if (const auto known = copies->clips_.find(clip); known != copies->clips_.end()) return known->second;
    GSharedObject<GOClippingObject> copy = strategy.CloneObject(clip);
    if (copy.Get() != clip) copies->clips_.emplace(clip, copy);
    return copy;
}
