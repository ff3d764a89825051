/** The codes of the operations. */

export const UNITE = 0;
export const INTERSECT = 1;
export const EXCLUDE = 2;
export const MINUS_FRONT = 3;
export const MINUS_BACK = 4;
export const DIVIDE = 5;
export const TRIM = 6;
export const MERGE = 7;
export const CROP = 8;
export const OUTLINE = 9;
export const SUBTRACT_EACH = 10;
export const DIVIDE_BELOW = 11;
export const SLICE_EACH = 12;
export const STROKE = 13;
export const OFFSET = 14;
export const SIMPLIFY = 15;
export const NORMALIZE = 16;
export const UNITE_GROUPS = 17;
/** Not an operation on shapes: returns the plane as the shapes divide it, in its own format. */
export const PLANE = 18;
