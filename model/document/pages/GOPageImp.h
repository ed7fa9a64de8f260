#pragma once

#include <cstdint>

#include "foundation/memory/GNonCopyable.h"

class GOAnnotation;
class GOPage;
enum class GOBox : int32_t;
struct GRect;

// How a page's boxes, rotation and annotations are changed in what it is stored as.
class GOPageImp : GNonCopyable {
  public:
    virtual ~GOPageImp() = default;

    virtual void SetBox(GOBox box, const GRect& rect) = 0;
    // Every page has a media box: it stays.
    virtual void RemoveBox(GOBox box) = 0;
    virtual void AddAnnotation(const GOAnnotation& annotation) = 0;
    // False when the page had no such annotation.
    virtual bool RemoveAnnotation(const GOAnnotation& annotation) = 0;
    virtual void SetRotate(int32_t degrees) = 0;
};
