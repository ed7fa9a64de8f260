#pragma once

#include <vector>

#include "pdf/objects/walks/GAProcessingStrategy.h"
#include "pdf/objects/walks/GAVisitor.h"

// Appends the indirect objects that it visits to a list: their identifiers, so that the list keeps none of them loaded.
class GAVGatherObjects : public GAVisitor {
  public:
    explicit GAVGatherObjects(std::vector<GAObjectID>& found) : found_(found) {}

    void VisitObject(const GAObject& object) override {
        if (object.IsIndirect()) found_.push_back(object.GetID());
    }

  private:
    std::vector<GAObjectID>& found_;
};

// The root, if it is indirect, and every indirect object that it leads to.
inline std::vector<GAObjectID> GAGetReachableObjects(const GAObject& root) {
    std::vector<GAObjectID> found;
    GAVGatherObjects gather(found);
    GADeepProcessingStrategy strategy;
    root.Accept(gather, strategy);
    return found;
}
