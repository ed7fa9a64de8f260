#pragma once

#include <random>
#include <string>

// Damages a PDF or a piece of it in one place: a byte, a number, a name or a stretch of text changes, comes twice, goes
// away or is the end.
void GDamageOnce(std::string& bytes, std::mt19937& random);
