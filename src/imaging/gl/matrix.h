// A matrix for OpenGL.
#pragma once

#include <cmath>

// A point is a row: x' = x m[0][0] + y m[1][0] + z m[2][0] + m[3][0]. A product a * b maps with a first, then with b.
struct LMatrix {
    float m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

    LMatrix operator*(const LMatrix& next) const {
        LMatrix product;
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column) {
                float sum = 0;
                for (int k = 0; k < 4; ++k) sum += m[row][k] * next.m[k][column];
                product.m[row][column] = sum;
            }
        return product;
    }

    // Rotates points about an axis before they are mapped by the present matrix.
    void RotateX(float radians) { Rotate(1, 2, radians); }
    void RotateY(float radians) { Rotate(2, 0, radians); }
    void RotateZ(float radians) { Rotate(0, 1, radians); }

private:
    void Rotate(int from, int to, float radians) {
        const float c = std::cos(radians), s = std::sin(radians);
        for (int column = 0; column < 4; ++column) {
            const float a = m[from][column], b = m[to][column];
            m[from][column] = c * a + s * b;
            m[to][column] = c * b - s * a;
        }
    }
};
