#include "renderer/coverage/GprClipManager.h"

#include "model/content/clips/GOClipPath.h"
#include "model/content/clips/GOClipText.h"
#include "model/content/clips/GOClippingGroup.h"
#include "model/content/clips/GOTextClippingGroup.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/processing/GOProcessingStrategyDefault.h"
#include "renderer/coverage/GprOutlines.h"
#include "renderer/painting/GprObjectBlenderExHandler.h"
#include "visitors/GOVDefault.h"

namespace {

// How many members at the beginning of the group make up the other clip; 0 unless they are all of it.
int32_t CountMembersOf(const GOClippingGroup& group, const GOClippingObject* clip) {
    const GOClippingGroup* beginning = GOAsPlainGroup(clip);
    if (!beginning) return clip && group.GetCount() > 0 && group.GetAt(0) == clip ? 1 : 0;
    if (beginning->GetCount() > group.GetCount()) return 0;
    for (int32_t i = 0; i < beginning->GetCount(); ++i) {
        if (group.GetAt(i) != beginning->GetAt(i)) return 0;
    }
    return beginning->GetCount();
}

}  // namespace

// Builds the mask of one clip by visiting it: the members of a group intersect, the texts of a text clip unite.
class GprClipAnalyzer : public GOVDefault {
  public:
    explicit GprClipAnalyzer(GprClipManager& manager) : manager_(manager), strategy_(*this) {
        strategy_.AddWantedClasses(GOTypeMask::OfClass(GOType::ClippingObject));
    }

    GOProcessingStrategy& GetProcessingStrategy() override { return strategy_; }
    GOExceptionHandler& GetExceptionHandler() override { return handler_; }

    // Null when the visit of the clip never ended.
    const GprMask& GetResult() const { return result_; }

    void BeginClippingGroup(GOClippingGroup&) override { groups_.push_back({nullptr, false}); }
    void EndClippingGroup(GOClippingGroup&) override { EndGroup(); }
    void BeginTextClippingGroup(GOTextClippingGroup&) override {
        groups_.push_back({GMakeShared<GprScanlines>(), true});
    }
    void EndTextClippingGroup(GOTextClippingGroup&) override { EndGroup(); }

    void VisitClipPath(GOClipPath& clip) override {
        const GMatrix matrix = clip.GetMatrix() * DeviceMatrix();
        GprPathStorage outline(GprScaleOf(matrix));
        GprAppendSubPaths(clip, outline);
        Add(Rasterised(outline, matrix, clip.GetWindingRule() == kGOEvenOdd));
    }

    void VisitClipText(GOClipText& clip) override {
        const GMatrix matrix = clip.GetMatrix() * DeviceMatrix();
        GprPathStorage outline(GprScaleOf(matrix));
        GprAppendClipTextOutlines(clip, outline);
        Add(Rasterised(outline, matrix, false));
    }

  private:
    struct Group {
        GprMask mask;  // null in a group that nothing has narrowed yet
        bool unites;
    };

    // Groups inside a group are shared by the clips of many elements: each gives its mask once.
    class Strategy : public GOProcessingStrategyDefault {
      public:
        explicit Strategy(GprClipAnalyzer& analyzer) : analyzer_(analyzer) {}
        GSharedObject<GOClippingObject> ProcessClipGroupOnce(GOClippingObject* clip, GOVisitor&) override {
            analyzer_.VisitMember(*clip);
            return clip;
        }

      private:
        GprClipAnalyzer& analyzer_;
    };

    // What stands inside a group that is known is seldom asked for again: so only the outermost ones are kept.
    void VisitMember(GOClippingObject& clip) {
        const GOClippingGroup* group = GOAsPlainGroup(&clip);
        if (!group) return clip.Accept(*this);
        GprClipManager::Entry& known = manager_.groups_[&clip];
        const GMatrix& place = GOProcessingContext::GetPageLevelMatrix();
        if (!known.mask || !(known.place == place)) {
            GprClipAnalyzer inside(manager_);
            clip.Accept(inside);
            known = {GSharedObject<GOClippingObject>(&clip), inside.result_, place};
            for (int32_t i = 0; i < group->GetCount(); ++i) manager_.groups_.erase(group->GetAt(i));
        }
        if (known.mask) Add(known.mask);
    }

    GMatrix DeviceMatrix() const { return GOProcessingContext::GetPageLevelMatrix() * manager_.pageMatrix_; }

    GprMask Rasterised(const GprPathStorage& outline, const GMatrix& matrix, bool evenOdd) {
        GprMask mask = GMakeShared<GprScanlines>();
        GprFillPath(manager_.rasterizer_, outline, matrix, evenOdd, manager_.area_, *mask);
        return mask;
    }

    void EndGroup() {
        GprMask mask = std::move(groups_.back().mask);
        groups_.pop_back();
        if (!mask) {
            mask = GMakeShared<GprScanlines>();
            GprRectangleMask(manager_.area_, manager_.area_, *mask);
        }
        Add(std::move(mask));
    }

    void Add(GprMask mask) {
        if (groups_.empty()) {
            result_ = std::move(mask);
            return;
        }
        Group& group = groups_.back();
        if (!group.unites) {
            group.mask = group.mask ? GprIntersectMasks(group.mask, mask) : std::move(mask);
            return;
        }
        GprMask united = GMakeShared<GprScanlines>();
        GprScanlines::Unite(*group.mask, *mask, *united);
        group.mask = std::move(united);
    }

    GprClipManager& manager_;
    std::vector<Group> groups_;
    GprMask result_;
    Strategy strategy_;
    GprObjectBlenderExHandler handler_;
};

GprMask GprIntersectMasks(const GprMask& a, const GprMask& b) {
    if (a->IsEmpty()) return a;
    if (a->IsFullRectangle(b->GetEdges())) return b;
    if (b->IsFullRectangle(a->GetEdges())) return a;
    GprMask common = GMakeShared<GprScanlines>();
    GprScanlines::Intersect(*a, *b, *common);
    return common;
}

GprClipManager::GprClipManager(const GMatrix& pageMatrix, const GprPixelRect& area, GprRasterizer& rasterizer)
    : pageMatrix_(pageMatrix), area_(area), rasterizer_(rasterizer) {
    GprMask base = GMakeShared<GprScanlines>();
    GprRectangleMask(area, area, *base);
    levels_.push_back({std::move(base), {}});
}

GprClipManager::GprClipManager(const GMatrix& pageMatrix, GprMask base, GprRasterizer& rasterizer)
    : pageMatrix_(pageMatrix), area_(base->GetBounds()), rasterizer_(rasterizer) {
    levels_.push_back({std::move(base), {}});
}

GprClipManager::~GprClipManager() = default;

void GprClipManager::Push(GprMask mask) {
    levels_.push_back({std::move(mask), {}});
}

void GprClipManager::Pop() {
    levels_.pop_back();
}

GprMask GprClipManager::GetClipMask(GOClippingObject* clip) {
    Level& level = levels_.back();
    if (!clip) return level.mask;
    if (level.last.clip == clip) return level.last.mask;
    const GMatrix& place = GOProcessingContext::GetPageLevelMatrix();
    if (!(last_.place == place)) last_ = {};
    if (!(last_.clip == clip)) last_ = {GSharedObject<GOClippingObject>(clip), MakeMask(*clip), place};
    level.last = {last_.clip, GprIntersectMasks(level.mask, last_.mask), place};
    return level.last.mask;
}

// Content that narrows its clip step by step brings the same members again with one more.
GprMask GprClipManager::MakeMask(GOClippingObject& clip) {
    const GOClippingGroup* group = GOAsPlainGroup(&clip);
    const int32_t known = group ? CountMembersOf(*group, last_.clip.Get()) : 0;
    if (known > 0) {
        GprMask mask = last_.mask;
        for (int32_t i = known; i < group->GetCount(); ++i) {
            mask = GprIntersectMasks(mask, MakeWholeMask(*group->GetAt(i)));
        }
        return mask;
    }
    return MakeWholeMask(clip);
}

GprMask GprClipManager::MakeWholeMask(GOClippingObject& clip) {
    constexpr size_t kMostGroups = 4096;
    if (groups_.size() > kMostGroups) groups_.clear();
    GprClipAnalyzer analyzer(*this);
    clip.Accept(analyzer);
    return analyzer.GetResult() ? analyzer.GetResult() : levels_.front().mask;
}
