#pragma once

#include <memory>
#include <unordered_map>

#include "foundation/memory/GNonCopyable.h"

class GOForm;
class GOXObjectResource;

// Forms for who only reads them. In the model every use of a form has a content of its own, which begins with the
// graphics state of its place; a plot that draws one small form for each of a million points would be a million
// contents. Here a form has one content, which goes from place to place.
//
// It is parsed anew only where it would come out differently: plain paths take other colours and transparency as they
// are. A use that has a content already keeps it, since somebody may have changed or selected something in it.
class GOSharedForms : GNonCopyable {
  public:
    GOSharedForms();
    ~GOSharedForms();

  private:
    class Shared;

  public:
    // Lends a form that stands in the place of a use, until the end of the block. What keeps its content from being
    // parsed to the end is no failure: the content says itself that it is incomplete.
    class Loan : GNonCopyable {
      public:
        // The use has a resource.
        Loan(GOSharedForms& forms, GOForm& use);
        ~Loan();
        GOForm& operator*() const { return *form_; }
        GOForm* operator->() const { return form_; }

      private:
        GOForm* form_;
        Shared* shared_ = nullptr;  // null for the use itself
    };

  private:
    std::unordered_map<const GOXObjectResource*, std::unique_ptr<Shared>> forms_;
};
