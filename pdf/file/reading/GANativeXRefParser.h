#pragma once

#include "pdf/file/reading/GAXRefParser.h"

class GADict;
class GADocNativeImp;

// Reads the parts of a cross-reference that are PDF objects: trailers and cross-reference streams. No other object can
// be loaded yet, so what they keep elsewhere counts as absent.
class GANativeXRefParser : public GAXRefParser {
  public:
    GANativeXRefParser(GADocNativeImp& doc, GAXRefOriginal& xref) : GAXRefParser(xref), doc_(doc) {}

  protected:
    int64_t ParseXRefStream(int64_t offset) override;
    Links ParseTrailer(int64_t offset) override;

  private:
    class Entries;

    void ReadEntries(const GADict& dict, Entries entries);

    GADocNativeImp& doc_;
};
