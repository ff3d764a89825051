/**
 * How filters of SVG files fade an object towards its edges. Its shape counts, however translucent the object is; blurred,
 * half of it is left at the edge, where nothing may be seen.
 */
export const FEATHER_STEPS = {
  /** Makes a shape of all that can be seen. */
  shape: { slope: 16, intercept: 0 },
  /** Takes away what is left at the edge. */
  fade: { slope: 2, intercept: -1 },
} as const;
