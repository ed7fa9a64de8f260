#pragma once

#include <memory>

#include "pdf/objects/values/GAObject.h"

template <class T>
class GArray;
class GAFilter;
class GBuffer;
class GInStream;

class GAStream : public GAObject {
  public:
    GAStream() = default;
    explicit GAStream(GAStreamImp* imp);
    // A new stream object. Its data goes through filters unless it is encoded already; dict gets the filters' names and
    // parameters in both cases. data is read during the call.
    GAStream(const GADoc& doc, const GADict& dict, const GBuffer& data, const GArray<GAFilter>& filters, bool encoded);
    GAStream(const GADoc& doc, const GADict& dict, GInStream& data, const GArray<GAFilter>& filters, bool encoded);

    GADict GetDict() const;
    // All of the decoded data. When a decoder fails on the way, this throws too, and out holds what came before.
    void GetData(GBuffer& out) const;
    // An independent stream over the data, decoded or as stored.
    std::unique_ptr<GInStream> GetStream(bool decoded) const;
    void GetFilters(GArray<GAFilter>& filters) const;

    int32_t Hash(GAHashingStrategy& strategy) const;
    void Flatten(GATokenStack& tokens) const;
};

// In place of GetData, for those to whom the part before any damage is of use. Throws when there is no such part, and
// GSimpleException 2452 for more than memory should hold.
void GAReadUpToDamage(GInStream& data, GBuffer& out);
