#pragma once

#include <unordered_map>
#include <vector>

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GRefCount.h"
#include "renderer/coverage/GprRasterizer.h"
#include "renderer/coverage/GprScanlines.h"

class GOClippingObject;

// The clips of one painted area: a page band, a group's content, a pattern cell.
//
// A stack holds what clips everything below a level; its bottom is the area itself, and a form's box lies on it while
// the form's content is painted. The clip that an element brings is turned into a mask once and kept while the next
// elements share it, which on real pages nearly all of them do. Clips are told apart by identity, and a kept clip is
// counted, so that no other one takes its address. The same content may be painted at many places, so a mask holds for
// one of them.
class GprClipManager {
  public:
    GprClipManager(const GMatrix& pageMatrix, const GprPixelRect& area, GprRasterizer& rasterizer);
    // Everything is also clipped to the mask.
    GprClipManager(const GMatrix& pageMatrix, GprMask base, GprRasterizer& rasterizer);
    ~GprClipManager();

    // What clips an element with this clip; null is a clip of nothing more.
    GprMask GetClipMask(GOClippingObject* clip);

    void Push(GprMask mask);
    void Pop();

  private:
    friend class GprClipAnalyzer;
    struct Entry {
        GSharedObject<GOClippingObject> clip;
        GprMask mask;
        GMatrix place;  // of the content around the clip
    };
    struct Level {
        GprMask mask;
        Entry last;  // the clip asked for last at this level, with the level's own mask in it
    };

    GprMask MakeMask(GOClippingObject& clip);
    GprMask MakeWholeMask(GOClippingObject& clip);

    GMatrix pageMatrix_;
    GprPixelRect area_;
    GprRasterizer& rasterizer_;
    std::vector<Level> levels_;
    Entry last_;                                           // without a level's mask
    std::unordered_map<GOClippingObject*, Entry> groups_;  // those that stand in other groups
};

// The common part of two masks; one of them when the other doesn't narrow it.
GprMask GprIntersectMasks(const GprMask& a, const GprMask& b);
