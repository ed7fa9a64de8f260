#pragma once

#include <random>
#include <string>

// Damages the bytes of a PDF in one to eight places: bytes, numbers, names and stretches of text change, come twice, go
// away or end the file.
void GDamage(std::string& bytes, std::mt19937& random);
