/** Three values, such as XYZ, Lab or linear RGB. */
export type Triple = readonly [number, number, number];

/** A 3×3 matrix in row-major order. */
export type Matrix3 = readonly number[];

export function transformTriple(m: Matrix3, v: ArrayLike<number>): [number, number, number] {
  return [
    m[0] * v[0] + m[1] * v[1] + m[2] * v[2],
    m[3] * v[0] + m[4] * v[1] + m[5] * v[2],
    m[6] * v[0] + m[7] * v[1] + m[8] * v[2],
  ];
}

/** Returns the product of two matrices, which applies `b` first. */
export function multiply3(a: Matrix3, b: Matrix3): Matrix3 {
  const product: number[] = [];
  for (let row = 0; row < 9; row += 3)
    for (let column = 0; column < 3; column++)
      product.push(a[row] * b[column] + a[row + 1] * b[column + 3] + a[row + 2] * b[column + 6]);
  return product;
}

/** Returns the inverse of a matrix, or null if it has none. */
export function invert3(m: Matrix3): Matrix3 | null {
  const [a, b, c, d, e, f, g, h, i] = m;
  const cofactors = [e * i - f * h, f * g - d * i, d * h - e * g];
  const determinant = a * cofactors[0] + b * cofactors[1] + c * cofactors[2];
  if (!determinant || !Number.isFinite(determinant)) return null;
  return [
    cofactors[0],
    c * h - b * i,
    b * f - c * e,
    cofactors[1],
    a * i - c * g,
    c * d - a * f,
    cofactors[2],
    b * g - a * h,
    a * e - b * d,
  ].map(value => value / determinant);
}

export function diagonal3([x, y, z]: ArrayLike<number> & Iterable<number>): Matrix3 {
  return [x, 0, 0, 0, y, 0, 0, 0, z];
}

/** Creates a matrix from three columns. */
export function columns3(a: Triple, b: Triple, c: Triple): Matrix3 {
  return [a[0], b[0], c[0], a[1], b[1], c[1], a[2], b[2], c[2]];
}
