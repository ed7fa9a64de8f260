#include "visitors/GOVSelect.h"

#include "foundation/messages/GException.h"
#include "model/document/GOObject.h"

GOVSelect::GOVSelect() {
    SetFailureWarningLevel(GrWarningLevel::kIgnore);
    GetProcessingStrategy().AddWantedClasses(GOType::All);
}

void GOVSelect::VisitObject(GOObject& object) {
    object.Push(IsSelected(object));
}

GOVSelectOperator::GOVSelectOperator(int32_t operation) {
    if (operation != kSelectAll) throw GSimpleException(kErrorGeneral);
}
