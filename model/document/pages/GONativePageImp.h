#pragma once

#include "model/document/pages/GOPageImp.h"

// Writes into the page's dictionary.
class GONativePageImp : public GOPageImp {
  public:
    explicit GONativePageImp(GOPage& page) : page_(page) {}

    void SetBox(GOBox box, const GRect& rect) override;
    void RemoveBox(GOBox box) override;
    void AddAnnotation(const GOAnnotation& annotation) override;
    bool RemoveAnnotation(const GOAnnotation& annotation) override;
    void SetRotate(int32_t degrees) override;

  private:
    GOPage& page_;
};
