/** The width in points of hairlines, which most formats write as width 0. */
export const HAIRLINE = 0.25;
