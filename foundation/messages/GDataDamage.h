#pragma once

class GException;

// For handlers that go on behind damaged data. Throws again what is no damage, since the same data would give more
// another time: the end of memory or of the work allowed, a cancel, and a file that the system can't read.
void GPassOnUnlessDamage(const GException& failure);
