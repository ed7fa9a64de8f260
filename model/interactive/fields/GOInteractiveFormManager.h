#pragma once

#include <cstdint>
#include <functional>
#include <unordered_map>
#include <vector>

#include "foundation/containers/GArray.h"
#include "foundation/signals/GSignal.h"
#include "model/interactive/fields/GOInteractiveFormField.h"
#include "model/interactive/signatures/GOSignatureMessages.h"

class GOSignatureField;

enum class GOWidgetFilter : int32_t { Without = 0, All = 1, With = 2 };

// The fields of one document's form; GOObjectFactory::GetFormManager has it. There is one object for each dictionary
// that the form's Fields lists and that has a type of its own. Those that only Kids lead to get none.
class GOInteractiveFormManager : public GRefCount, GReceiver<GADocDigSignatureMessage>, GAObjectCache {
  public:
    using Field = GSharedObject<GOInteractiveFormField>;

    explicit GOInteractiveFormManager(const GADoc& doc);

    // Null for what gets no object. GAExWrongObjectType when the field, or one above it, has no name.
    Field GetField(const GADict& dict);
    // In the order of Fields. What is broken there is left out.
    GArray<Field> FindFields(const GBuffer& type, GOWidgetFilter filter);

    // Without a widget so far.
    GSharedObject<GOSignatureField> CreateSignatureField(const GString& partialName, const Field& parent);
    // Takes it, and all below it, out of the form; widgets stay on their pages. GAExWrongObjectType without a form.
    void RemoveField(const GADict& dict);

  private:
    // A dictionary's place in Fields, or -1.
    using Locator = std::function<int32_t(const GADict&)>;
    using Index = std::unordered_map<GAObject, Field, GAObjectIdentityHash>;

    void OnMessage(int32_t id, const GADocDigSignatureMessage& message) override;
    void ValidityChanged(bool valid) override;
    Field GetField(const GADict& dict, const Locator& locate);
    Index& GetKnown();

    // By their dictionaries. A save gives them others, and they wait in unkeyed_ until somebody asks.
    Index known_;
    std::vector<Field> unkeyed_;
    // Where the last search ended. Widgets mostly come in the order of their fields.
    int32_t lastFound_ = 0;
};
