#include "fonts/formats/cff/GFCFFPredefined.h"

namespace {

std::span<const uint16_t> FindTable(uint32_t table) {
    return table < std::size(kGFCFFPredefinedTables) ? kGFCFFPredefinedTables[table] : std::span<const uint16_t>();
}

}  // namespace

const uint16_t* GFCFFGetPredefinedTable(uint32_t table) {
    return FindTable(table).data();
}

int32_t GFCFFGetPredefinedTableLength(uint32_t table) {
    return static_cast<int32_t>(FindTable(table).size());
}
