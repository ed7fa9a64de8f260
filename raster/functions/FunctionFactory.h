#pragma once

#include <map>
#include <utility>
#include <vector>

#include "raster/functions/Function.h"

class GADict;
class GOFunction;

namespace PDFTools {

// Turns PDF functions into evaluable ones. Functions that are objects of their own are read once and kept for as long
// as the factory lives: many shadings share them.
class FunctionFactory {
  public:
    FunctionFactory() = default;
    FunctionFactory(const FunctionFactory&) = delete;

    // Null for the function Identity and for null. Throws for one that can't be read or contains itself.
    GraphicsTools::FunctionPtr GetFunction(GOFunction* function);

  private:
    using Key = std::pair<int32_t, int32_t>;  // object and generation number

    GraphicsTools::FunctionPtr Create(GOFunction& function);
    GraphicsTools::FunctionPtr ReadStitchingFunction(const GADict& dict);

    std::map<Key, GraphicsTools::FunctionPtr> cache_;
    std::vector<const GOFunction*> open_;  // under construction
};

}  // namespace PDFTools
