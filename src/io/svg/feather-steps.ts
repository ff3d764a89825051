/**
 * The steps by which filters in SVG files fade an object towards its edges. The first makes its shape opaque,
 * so that its opacity doesn't matter. Blurring then leaves 50% at the edge, which the last step removes.
 */
export const FEATHER_STEPS = {
  /** Makes all visible pixels opaque. */
  shape: { slope: 16, intercept: 0 },
  /** Removes the remaining opacity at the edge. */
  fade: { slope: 2, intercept: -1 },
} as const;
