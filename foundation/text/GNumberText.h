#pragma once

class GBuffer;

// Replaces out by the text of a number as PDF content writes it: no exponent, at most five decimals, six significant
// digits below 0.1. appendSpace puts one space behind it. NaN gives 0.
void GFormatPDFReal(double value, GBuffer& out, bool appendSpace);
