/** The limits for pictures, whatever their files state. */

/** The maximum size of a black-and-white picture in bytes, and the maximum length of its sides in pixels. */
export const MOST_BYTES = 2 ** 29;
export const MOST_SIDE = 2 ** 20;

/** The maximum number of pixels in a color picture. */
export const MOST_PIXELS = 2 ** 26;
