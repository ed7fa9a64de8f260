#include "model/content/processing/GOProcessingContext.h"

#include <cmath>
#include <utility>

#include "foundation/GLimits.h"
#include "foundation/messages/GException.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/elements/GOContent.h"
#include "model/document/pages/GOPage.h"

namespace {

// Through a page or an annotation. Below an element, masks count down: the next walk may skip them alone.
struct Walk {
    GOVisit visit;
    int32_t shown = 0;
    int32_t shownInMasks = 0, shownInOthers = 0;
};

struct Context {
    std::vector<GODocument*> documents;
    std::vector<GOPage*> pages;
    std::vector<GOPage*> lendingPages;
    std::vector<GOForm*> forms;
    std::vector<GOAnnotation*> annotations;
    Walk walk;
    std::vector<Walk> outerWalks;
    std::vector<GOContent*> contents;
    std::vector<GOContentObject*> owners;  // of the clips and soft masks that are visited
    std::vector<GODeviceNSpace*> deviceNSpaces;
    std::vector<GMatrix> pageLevelMatrices;
    std::vector<GMatrix> pageMatrices;
    std::vector<GMatrix> deviceMatrices;
    int32_t nestedContents = 0;
    int32_t softMasks = 0;
    int32_t patterns = 0;
    struct FormCount {
        int32_t nested = 0;
        bool wasOneLeftOut = false;
    } formCount;
};

Context& GetContext() {
    static Context context;
    return context;
}

enum Stack : uint32_t {
    kDocument = 1,
    kPage = 2,
    kForm = 4,
    kAnnotation = 8,
    kContent = 16,
    kOwner = 32,
    kDeviceN = 64,
    kPageMatrix = 128,
    kMatrices = 256,  // of the content and, multiplied by the page matrix, of the device
    kNested = 512,
    kSoftMask = 1024,
    kPattern = 2048,
};

template <class T>
T* Top(const std::vector<T*>& stack) {
    return stack.empty() ? nullptr : stack.back();
}

const GMatrix& Top(const std::vector<GMatrix>& stack) {
    static constexpr GMatrix identity;
    return stack.empty() ? identity : stack.back();
}

void PushMatrix(const GMatrix& matrix) {
    Context& context = GetContext();
    context.pageLevelMatrices.push_back(matrix);
    context.deviceMatrices.push_back(matrix * Top(context.pageMatrices));
}

void PushWalk() {
    GetContext().outerWalks.push_back(std::exchange(GetContext().walk, {}));
}

void PopWalk() {
    std::vector<Walk>& outer = GetContext().outerWalks;
    if (outer.empty()) return;
    GetContext().walk = outer.back();
    outer.pop_back();
}

bool IsNested(const GOContent& content) {
    return content.IsKindOf(GOType::NestedContents);
}

}  // namespace

void GOProcessingContext::Initialize() {
    GetContext() = Context();
}
void GOProcessingContext::Terminate() {
    GetContext() = Context();
}

GODocument* GOProcessingContext::GetCurrentDocument() {
    return Top(GetContext().documents);
}
GOPage* GOProcessingContext::GetCurrentPage() {
    return Top(GetContext().pages);
}
GOForm* GOProcessingContext::GetCurrentForm() {
    return Top(GetContext().forms);
}
GOAnnotation* GOProcessingContext::GetCurrentAnnotation() {
    return Top(GetContext().annotations);
}
GOContent* GOProcessingContext::GetCurrentContent() {
    return Top(GetContext().contents);
}
GODeviceNSpace* GOProcessingContext::GetCurrentDeviceNSpace() {
    return Top(GetContext().deviceNSpaces);
}
GOPage* GOProcessingContext::GetLendingPage() {
    return Top(GetContext().lendingPages);
}
GOPage* GOProcessingContext::GetLendingPage(const GOContentObject& object) {
    GOPage* page = object.GetParent() ? object.GetParent()->FindPage() : nullptr;
    return page ? page : GetLendingPage();
}

GOContentObject* GOProcessingContext::GetCurrentElement() {
    if (GOContentObject* owner = Top(GetContext().owners)) return owner;
    const GOContent* content = GetCurrentContent();
    return content ? content->GetCurrent() : nullptr;
}

GOContentObject* GOProcessingContext::GetReportedElement() {
    const Context& context = GetContext();
    if (context.nestedContents == 0 && !context.owners.empty()) return context.owners.back();
    GOContentObject* element = nullptr;
    for (const GOContent* content : context.contents) {
        if (IsNested(*content) || content->IsKindOf(GOType::ProcessOnceContent)) break;
        element = content->GetCurrent();
    }
    return element;
}

const GMatrix& GOProcessingContext::GetPageLevelMatrix() {
    return Top(GetContext().pageLevelMatrices);
}
const GMatrix& GOProcessingContext::GetCurrentPageMatrix() {
    return Top(GetContext().pageMatrices);
}
const GMatrix& GOProcessingContext::GetDeviceMatrix() {
    return Top(GetContext().deviceMatrices);
}

const std::vector<GOContent*>& GOProcessingContext::GetContentStack() {
    return GetContext().contents;
}
const std::vector<GOForm*>& GOProcessingContext::GetFormStack() {
    return GetContext().forms;
}
int32_t GOProcessingContext::GetNestedContentDepth() {
    return GetContext().nestedContents;
}
int32_t GOProcessingContext::GetSoftMaskDepth() {
    return GetContext().softMasks;
}
int32_t GOProcessingContext::GetPatternDepth() {
    return GetContext().patterns;
}

const GOVisit& GOProcessingContext::GetVisit() {
    return GetContext().walk.visit;
}

bool GOProcessingContext::CountNestedForm() {
    int32_t& count = GetContext().formCount.nested;
    return count < kMaxFormsPerPage && ++count;
}

void GOProcessingContext::ReportLeftOutForm() {
    if (!std::exchange(GetContext().formCount.wasOneLeftOut, true)) throw GSimpleException(kErrorAborted);
}

bool GOProcessingContext::WasFormLeftOut() {
    return GetContext().formCount.wasOneLeftOut;
}

GOProcessingScope::GOProcessingScope(GODocument& document) : pushed_(kDocument) {
    GetContext().documents.push_back(&document);
}

GOProcessingScope::GOProcessingScope(GOPage* page) : pushed_(kPage | kPageMatrix | kMatrices) {
    Context& context = GetContext();
    const GMatrix pageMatrix = page ? page->GetPageMatrix() : GMatrix();
    if (page != GOProcessingContext::GetCurrentPage()) context.formCount = {};
    context.pages.push_back(page);
    context.lendingPages.push_back(page);
    PushWalk();
    context.pageMatrices.push_back(pageMatrix);
    PushMatrix(GMatrix());
}

GOProcessingScope::GOProcessingScope(GOForm& form) : pushed_(kForm) {
    Context& context = GetContext();
    if (context.forms.empty() && !Top(context.pages)) context.formCount = {};
    context.forms.push_back(&form);
}

GOProcessingScope::GOProcessingScope(GOAnnotation& annotation) : pushed_(kAnnotation) {
    GetContext().annotations.push_back(&annotation);
    PushWalk();
}

GOProcessingScope::GOProcessingScope(GOContentObject& owner) : pushed_(kOwner) {
    GetContext().owners.push_back(&owner);
}

GOProcessingScope::GOProcessingScope(GODeviceNSpace& space) : pushed_(kDeviceN) {
    GetContext().deviceNSpaces.push_back(&space);
}

GOProcessingScope::GOProcessingScope(const GMatrix& matrix) : pushed_(kMatrices) {
    PushMatrix(matrix * GOProcessingContext::GetPageLevelMatrix());
}

GOProcessingScope::GOProcessingScope(GOContent& content) : pushed_(kContent | kMatrices) {
    Context& context = GetContext();
    const GOContainer* owner = content.GetOwner();
    if (content.IsKindOf(GOType::PageContent)) {
        const auto* page = static_cast<const GOPage*>(owner);
        const GMatrix pageMatrix = page ? page->GetPageMatrix() : GMatrix();
        context.pageMatrices.push_back(pageMatrix);
        pushed_ |= kPageMatrix;
        PushMatrix(GMatrix());
    } else {
        const GMatrix matrix = owner ? owner->GetContentMatrix() : GMatrix();
        PushMatrix(matrix * GOProcessingContext::GetPageLevelMatrix());
    }
    context.contents.push_back(&content);

    if (!IsNested(content)) return;
    pushed_ |= kNested;
    ++context.nestedContents;
    if (content.IsKindOf(GOType::SoftMaskContent)) {
        pushed_ |= kSoftMask;
        ++context.softMasks;
    } else if (content.IsKindOf(GOType::TilingPatternContent)) {
        pushed_ |= kPattern;
        ++context.patterns;
    }
}

GOProcessingScope::~GOProcessingScope() {
    Context& context = GetContext();
    const auto pop = [this](Stack stack, auto& entries) {
        if (pushed_ & stack && !entries.empty()) entries.pop_back();
    };
    pop(kDocument, context.documents);
    pop(kPage, context.pages);
    pop(kPage, context.lendingPages);
    pop(kForm, context.forms);
    pop(kAnnotation, context.annotations);
    if (pushed_ & (kPage | kAnnotation)) PopWalk();
    pop(kContent, context.contents);
    pop(kOwner, context.owners);
    pop(kDeviceN, context.deviceNSpaces);
    pop(kPageMatrix, context.pageMatrices);
    pop(kMatrices, context.pageLevelMatrices);
    pop(kMatrices, context.deviceMatrices);
    if (pushed_ & kNested) --context.nestedContents;
    if (pushed_ & kSoftMask) --context.softMasks;
    if (pushed_ & kPattern) --context.patterns;
}

GOLendingScope::GOLendingScope(GOPage* page) {
    GetContext().lendingPages.push_back(page);
}

GOLendingScope::~GOLendingScope() {
    GetContext().lendingPages.pop_back();
}

GOVisitScope::GOVisitScope(bool isStreamed)
    : outer_(GetContext().walk.visit), isKept_(!isStreamed && outer_.distance == 0) {}

GOVisitScope::~GOVisitScope() {
    GetContext().walk.visit = outer_;
}

void GOVisitScope::Next() {
    Context& context = GetContext();
    Walk& walk = context.walk;
    if (context.nestedContents > 0) {
        walk.visit.nested = context.softMasks > 0 ? --walk.shownInMasks : ++walk.shownInOthers;
        return;
    }
    const int32_t number = ++walk.shown;
    walk.visit = {number, isKept_ ? 0 : outer_.distance + number - outer_.number};
    walk.shownInMasks = walk.shownInOthers = 0;
}

struct GOEmptyProcessingScope::Saved {
    Context context;
};

GOEmptyProcessingScope::GOEmptyProcessingScope() : saved_(std::make_unique<Saved>()) {
    std::swap(saved_->context, GetContext());
}

GOEmptyProcessingScope::~GOEmptyProcessingScope() {
    std::swap(saved_->context, GetContext());
}

GMatrix GOComputePageMatrix(const GOPage& page, int32_t rotation, double scale) {
    constexpr double kRadians = 0.017453292519943295;
    GMatrix matrix;
    if (rotation % 360 != 0) {
        const double cosine = std::cos(-rotation * kRadians), sine = std::sin(-rotation * kRadians);
        matrix = {cosine, sine, -sine, cosine, 0, 0};
        matrix = matrix.KeepRectAnchor(page.GetBox(GOBox::Media, false, GOPageSpace::User), 1);
    }
    return scale == 1 ? matrix : matrix * GMatrix{scale, 0, 0, scale, 0, 0};
}
