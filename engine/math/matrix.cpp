#include "engine/math/matrix.h"

#include <cmath>
#include <utility>

QMatrix3 Matrix3Multiply(const QMatrix3& a, const QMatrix3& b) {
	return {{RotateVector(a.rows[0], b), RotateVector(a.rows[1], b), RotateVector(a.rows[2], b)}};
}

void Matrix3MultiplyInPlace(QMatrix3& a, const QMatrix3& b) {
	a = Matrix3Multiply(a, b);
}

void Matrix3Transpose(QMatrix3& m) {
	std::swap(m.rows[0].y, m.rows[1].x);
	std::swap(m.rows[0].z, m.rows[2].x);
	std::swap(m.rows[1].z, m.rows[2].y);
}

void MatrixIdentity(QMatrix4& m) {
	m = IDENTITY_MATRIX;
}

QMatrix4 Matrix4FromMatrix3(const QMatrix3& rotation) {
	QMatrix4 m = IDENTITY_MATRIX;
	for (i32 row = 0; row < 3; row++) {
		m.m[row][0] = rotation.rows[row].x;
		m.m[row][1] = rotation.rows[row].y;
		m.m[row][2] = rotation.rows[row].z;
	}
	return m;
}

QMatrix3 Matrix3FromMatrix4(const QMatrix4& m) {
	QMatrix3 rotation;
	for (i32 row = 0; row < 3; row++) {
		rotation.rows[row] = {m.m[row][0], m.m[row][1], m.m[row][2]};
	}
	return rotation;
}

QMatrix4 MatrixMultiply(const QMatrix4& a, const QMatrix4& b) {
	QMatrix4 product;
	for (i32 row = 0; row < 4; row++) {
		for (i32 column = 0; column < 4; column++) {
			product.m[row][column] =
				a.m[row][0] * b.m[0][column] + a.m[row][1] * b.m[1][column] + a.m[row][2] * b.m[2][column] + a.m[row][3] * b.m[3][column];
		}
	}
	return product;
}

void MatrixMultiplyInPlace(QMatrix4& a, const QMatrix4& b) {
	a = MatrixMultiply(a, b);
}

// Gaussian elimination, with the largest element of each column as pivot.
bool MatrixInverse(QMatrix4& m) {
	f64 rows[4][8] = {};
	for (i32 row = 0; row < 4; row++) {
		for (i32 column = 0; column < 4; column++) {
			rows[row][column] = m.m[row][column];
		}
		rows[row][4 + row] = 1;
	}
	for (i32 column = 0; column < 4; column++) {
		i32 pivot = column;
		for (i32 row = column + 1; row < 4; row++) {
			if (std::fabs(rows[row][column]) > std::fabs(rows[pivot][column])) {
				pivot = row;
			}
		}
		if (rows[pivot][column] == 0) {
			return true;
		}
		std::swap(rows[column], rows[pivot]);
		f64 scale = 1 / rows[column][column];
		for (f64& value : rows[column]) {
			value *= scale;
		}
		for (i32 row = 0; row < 4; row++) {
			f64 factor = rows[row][column];
			for (i32 i = 0; row != column && i < 8; i++) {
				rows[row][i] -= factor * rows[column][i];
			}
		}
	}
	for (i32 row = 0; row < 4; row++) {
		for (i32 column = 0; column < 4; column++) {
			m.m[row][column] = f32(rows[row][4 + column]);
		}
	}
	return true;
}

QVec3 MatrixTransformPoint(const QMatrix4& m, const QVec3& point) {
	return MatrixRotateVector(m, point) + MatrixGetTranslation(m);
}

QVec3 MatrixProjectPoint(const QMatrix4& m, const QVec3& point) {
	f32 w = point.x * m.m[0][3] + point.y * m.m[1][3] + point.z * m.m[2][3] + m.m[3][3];
	return MatrixTransformPoint(m, point) / w;
}

QVec3 MatrixRotateVector(const QMatrix4& m, const QVec3& v) {
	return {v.x * m.m[0][0] + v.y * m.m[1][0] + v.z * m.m[2][0], v.x * m.m[0][1] + v.y * m.m[1][1] + v.z * m.m[2][1],
	        v.x * m.m[0][2] + v.y * m.m[1][2] + v.z * m.m[2][2]};
}

void MatrixSetTranslation(QMatrix4& m, const QVec3& position) {
	m.m[3][0] = position.x;
	m.m[3][1] = position.y;
	m.m[3][2] = position.z;
}

QVec3 MatrixGetTranslation(const QMatrix4& m) {
	return {m.m[3][0], m.m[3][1], m.m[3][2]};
}

QMatrix4 MatrixRotationAxis(const QVec3& axis, f32 angle) {
	f32 s = std::sin(angle);
	f32 c = std::cos(angle);
	const auto& [x, y, z] = axis;
	return Matrix4FromMatrix3({{{(1 - x * x) * c + x * x, x * y * (1 - c) + z * s, x * z * (1 - c) - y * s},
	                            {x * y * (1 - c) - z * s, (1 - y * y) * c + y * y, y * z * (1 - c) + x * s},
	                            {x * z * (1 - c) + y * s, y * z * (1 - c) - x * s, (1 - z * z) * c + z * z}}});
}

QMatrix4 MatrixTranslation(f32 x, f32 y, f32 z) {
	QMatrix4 m = IDENTITY_MATRIX;
	MatrixSetTranslation(m, {x, y, z});
	return m;
}

QMatrix4 MatrixOrthoOffCenter(f32 left, f32 right, f32 bottom, f32 top, f32 near, f32 far) {
	f32 width = right - left, height = top - bottom, depth = far - near;
	return {{{2 / width, 0, 0, 0},
	         {0, 2 / height, 0, 0},
	         {0, 0, 1 / depth, 0},
	         {-(left + right) / width, -(top + bottom) / height, -near / depth, 1}}};
}

QMatrix4 MatrixFrustum(f32 left, f32 right, f32 bottom, f32 top, f32 near, f32 far) {
	f32 width = right - left, height = top - bottom, depth = far - near;
	return {{{2 * near / width, 0, 0, 0},
	         {0, 2 * near / height, 0, 0},
	         {-(left + right) / width, -(top + bottom) / height, far / depth, 1},
	         {0, 0, -near * far / depth, 0}}};
}
