#pragma once

#include "pdf/objects/bodies/GANativeIndirectReference.h"

// What arrays and dictionaries of a file do with each value that they hold.
namespace GANativeContents {

using Content = GSharedObject<GAObjectNativeImp>;

// The value behind a content: references are followed.
inline GAObject Resolve(const Content& content) {
    const GANativeIndirectReference* const reference = content->AsReference();
    return reference ? reference->Resolve() : GAObject(content.Get());
}

// Makes a file's value one of the document behind the link. Throws GAExLowLevelNative 1000102 for a dead one, and for
// one that is or refers to an indirect object of another document; 1000103 when a container there holds it.
void Adopt(const GSharedObject<GADocLink>& doc, GAObjectNativeImp& value);
// What container stores for value. Throws before anything changes.
Content Prepare(const GAObjectNativeImp& container, const GAObject& value);
// The factory counts who refers to the objects that it made.
void StartHolding(const GAObjectNativeImp& container, const Content& content);
void StopHolding(const GAObjectNativeImp& container, const Content& content);

}  // namespace GANativeContents
