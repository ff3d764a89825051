/** How wide a line becomes that a file wants as thin as a device can draw it, in points: what width 0 says in most formats. */
export const HAIRLINE = 0.25;
