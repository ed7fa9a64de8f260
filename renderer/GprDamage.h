#pragma once

class GException;

// What a damaged file is to blame for costs the element that has the damage, and the page goes on. All other failures
// end the page, since the same file would give a better picture another time: what GPassOnUnlessDamage passes on, a
// missing profile, and a missing glyph that isn't tolerated.
//
// The first two are for handlers of GException, and throw again what is no damage.
void GprPassOnUnlessDamage(const GException& failure);
void GprReportDamage(const GException& failure);

// Tells the error reporter of something that the picture lacks.
void GprReport(const GException& failure);
