#include "model/content/forms/GOSharedForms.h"

#include <optional>

#include "foundation/messages/GException.h"
#include "model/content/forms/GOForm.h"
#include "model/content/forms/GOFormContent.h"
#include "model/content/forms/GOFormResource.h"
#include "model/content/paths/GOPath.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOLineState.h"

// A use of a form that stands in no content.
class GOSharedForms::Shared : public GOForm {
  public:
    using GOForm::GOForm;

    void GetInitialGraphicsState(GOGraphicsState& state) override {
        GetFormGraphicsState(start_);
        state = start_;
    }

    // False when the content has to be parsed anew for that place.
    bool MoveTo(const GOForm& use) {
        if (TakePlaceOf(use) || !GetParsedContent()) return true;
        GOGraphicsState start;
        GetFormGraphicsState(start);
        if (!HasPlainPaths() || !start.GetLineState()->HasSamePen(*start_.GetLineState())) return false;
        GOContent& content = *GetParsedContent();
        for (int32_t i = 0; i < content.GetCount(); ++i) {
            if (content.GetAt(i)->IsKindOf(GOType::Path)) Restart(static_cast<GOPath&>(*content.GetAt(i)), start);
        }
        start_ = start;
        return true;
    }

    bool isLent = false;

  private:
    // Whether all that is painted are paths that took their transparency, and those colours that they didn't set
    // together, from outside. Clips may hold text, which depends on more.
    bool HasPlainPaths() {
        if (hasPlainPaths_) return *hasPlainPaths_;
        GOContent& content = *GetParsedContent();
        hasPlainPaths_ = true;
        for (int32_t i = 0; i < content.GetCount() && *hasPlainPaths_; ++i) {
            if (content.GetAt(i)->IsKindOf(GOType::Element)) hasPlainPaths_ = IsPlain(*content.GetAt(i));
        }
        // Their changes are nobody's.
        content.SuspendChangeTracking();
        return *hasPlainPaths_;
    }

    bool IsPlain(const GOContentObject& object) const {
        if (!object.IsKindOf(GOType::Path)) return false;
        const auto& path = static_cast<const GOPath&>(object);
        return !path.GetClipGroup() && path.GetTransparencyState() == start_.GetTransparencyState() &&
               (GetInheritedColors() == 0 || path.GetColorState() == start_.GetColorState());
    }

    void Restart(GOPath& path, const GOGraphicsState& start) const {
        GOGraphicsState state;
        path.GetGraphicsState(state);
        state.SetTransparencyState(start.GetTransparencyState());
        if (state.GetColorState() == start_.GetColorState()) state.SetColorState(start.GetColorState());
        path.SetGraphicsState(state);
    }

    GOGraphicsState start_;  // from which the content was parsed
    std::optional<bool> hasPlainPaths_;
};

GOSharedForms::GOSharedForms() = default;
GOSharedForms::~GOSharedForms() = default;

// A form inside itself is lent already, and parsed by itself.
GOSharedForms::Loan::Loan(GOSharedForms& forms, GOForm& use) : form_(&use) {
    if (!use.GetParsedContent()) {
        std::unique_ptr<Shared>& shared = forms.forms_[use.GetResource()];
        if (!shared || !shared->isLent) {
            if (!shared || !shared->MoveTo(use)) {
                shared = std::make_unique<Shared>(&use.GetFormResource());
                shared->MoveTo(use);
            }
            form_ = shared_ = shared.get();
        }
    }
    try {
        form_->GetContent();
    } catch (const GMemoryException&) {
        throw;
    } catch (const GAbortException&) {
        throw;
    } catch (const GException&) {
    }
    if (shared_) shared_->isLent = true;
}

GOSharedForms::Loan::~Loan() {
    if (shared_) shared_->isLent = false;
}
