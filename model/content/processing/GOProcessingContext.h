#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GNonCopyable.h"

class GOAnnotation;
class GOContent;
class GOContentObject;
class GODeviceNSpace;
class GODocument;
class GOForm;
class GOPage;

// What a walk shows, in numbers that the next walk gives it too, whether or not contents are kept.
struct GOVisit {
    int32_t number = 0;    // among all on the page or in the annotation, a form before what it draws; 0 for none
    int32_t distance = 0;  // from the reported element, for what streamed forms show inside it
    int32_t nested = 0;    // below the number, in patterns, glyphs and soft masks, since the next walk may skip those
};

// Where the work on the object model stands: which document, page, form and content are open, and how their coordinates
// lie on the page. One for the process, used by one thread. Nothing is counted: who opens a scope keeps its object.
//
// Points are row vectors: in a product, the left matrix acts first. The page-level matrix maps the innermost content to
// the page's own space, the page matrix maps that to the page as it is turned and scaled, and the device matrix is
// their product.
class GOProcessingContext {
  public:
    static void Initialize();
    static void Terminate();

    // Null when none is open.
    static GODocument* GetCurrentDocument();
    static GOPage* GetCurrentPage();
    static GOForm* GetCurrentForm();
    static GOAnnotation* GetCurrentAnnotation();
    static GOContent* GetCurrentContent();
    static GODeviceNSpace* GetCurrentDeviceNSpace();
    // Whose resources a content uses that has none: those of the current page, unless a GOLendingScope names another.
    static GOPage* GetLendingPage();
    // The same for what stands in a page's content, directly or through forms: that page, whichever is open.
    static GOPage* GetLendingPage(const GOContentObject& object);

    // The element whose clip or soft mask is visited, or the child on which the innermost content's walk stands.
    static GOContentObject* GetCurrentElement();
    // The same seen from the page: the innermost element that is kept and in no pattern, glyph or soft mask.
    static GOContentObject* GetReportedElement();

    static const GMatrix& GetPageLevelMatrix();
    static const GMatrix& GetCurrentPageMatrix();
    static const GMatrix& GetDeviceMatrix();

    // Outermost first.
    static const std::vector<GOContent*>& GetContentStack();
    static const std::vector<GOForm*>& GetFormStack();
    // Open glyphs, patterns and soft masks; of these, the soft masks and the patterns.
    static int32_t GetNestedContentDepth();
    static int32_t GetSoftMaskDepth();
    static int32_t GetPatternDepth();

    static const GOVisit& GetVisit();

    // Counts a form that is about to be parsed inside another. False when the page, or without one the outermost form,
    // has had more than any honest one.
    static bool CountNestedForm();
    // A limit keeps a form from being entered. The first time for a page this throws GSimpleException 2459.
    static void ReportLeftOutForm();
    static bool WasFormLeftOut();
};

// Opens an object, or a transformation, until the end of the block.
class GOProcessingScope : GNonCopyable {
  public:
    explicit GOProcessingScope(GODocument& document);
    // Null for a page that isn't known, with nothing turned or scaled.
    explicit GOProcessingScope(GOPage* page);
    explicit GOProcessingScope(GOPage& page) : GOProcessingScope(&page) {}
    explicit GOProcessingScope(GOForm& form);
    explicit GOProcessingScope(GOAnnotation& annotation);
    explicit GOProcessingScope(GOContent& content);
    // The owner of a clip or of a soft mask.
    explicit GOProcessingScope(GOContentObject& owner);
    explicit GOProcessingScope(GODeviceNSpace& space);
    explicit GOProcessingScope(const GMatrix& matrix);
    ~GOProcessingScope();

  private:
    uint32_t pushed_ = 0;  // what the end takes back
};

// Lends this page's resources until the end of the block, or nobody's for null. Places and numbers stay the walk's.
class GOLendingScope : GNonCopyable {
  public:
    explicit GOLendingScope(GOPage* page);
    ~GOLendingScope();
};

// Numbers what a content shows: Next comes before each Accept.
class GOVisitScope : GNonCopyable {
  public:
    explicit GOVisitScope(bool isStreamed = false);
    ~GOVisitScope();
    void Next();

  private:
    const GOVisit outer_;
    const bool isKept_;
};

// Puts all that is open aside until the end of the block, for a walk that has nothing to do with the one under way.
class GOEmptyProcessingScope : GNonCopyable {
  public:
    GOEmptyProcessingScope();
    ~GOEmptyProcessingScope();

  private:
    struct Saved;
    std::unique_ptr<Saved> saved_;
};

// The matrix from a page's own space to the page as it is shown: turned around its lower left corner, then scaled.
GMatrix GOComputePageMatrix(const GOPage& page, int32_t rotation, double scale);
