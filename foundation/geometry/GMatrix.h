#pragma once

struct GMatrix;

struct GPoint {
    double x = 0;
    double y = 0;

    friend bool operator==(const GPoint&, const GPoint&) = default;
};

// A rectangle by two corners. An unbounded side is infinite.
struct GRect {
    double x0 = 0;
    double y0 = 0;
    double x1 = 0;
    double y1 = 0;

    double GetWidth() const { return x1 - x0; }
    double GetHeight() const { return y1 - y0; }
    friend bool operator==(const GRect&, const GRect&) = default;

    // Becomes the bounds of its four transformed corners. Unbounded sides stay so (infinity times zero is zero here),
    // and bounds that shrink to a point are widened by 1.6e-8 on each side.
    void Transform(const GMatrix& matrix);
};

// An affine matrix in PDF's order: (x, y) goes to (a x + c y + e, b x + d y + f).
struct GMatrix {
    double a = 1;
    double b = 0;
    double c = 0;
    double d = 1;
    double e = 0;
    double f = 0;

    GPoint Transform(GPoint p) const { return {a * p.x + c * p.y + e, b * p.x + d * p.y + f}; }
    // Without the translation.
    GPoint TransformVector(GPoint v) const { return {a * v.x + c * v.y, b * v.x + d * v.y}; }
    friend bool operator==(const GMatrix&, const GMatrix&) = default;
    // First m, then n.
    friend GMatrix operator*(const GMatrix& m, const GMatrix& n) {
        return {m.a * n.a + m.b * n.c, m.a * n.b + m.b * n.d,       m.c * n.a + m.d * n.c,
                m.c * n.b + m.d * n.d, m.e * n.a + m.f * n.c + n.e, m.e * n.b + m.f * n.d + n.f};
    }

    // A matrix that can't be inverted becomes the identity.
    void Invert();
    GMatrix GetInverse() const {
        GMatrix inverse = *this;
        inverse.Invert();
        return inverse;
    }

    // This matrix, moved so that an anchor of the transformed rectangle's bounds falls on the same anchor of the
    // rectangle: 0 centre, 1 (x0, y0), 2 (x0, y1), 3 (x1, y0), 4 (x1, y1), middles: 5 left, 6 top, 7 right, 8 bottom.
    GMatrix KeepRectAnchor(const GRect& rect, int anchor) const;
};
