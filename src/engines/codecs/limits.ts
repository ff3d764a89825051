/** What a picture may take, whatever its file says. */

/** No black and white picture may take more bytes, nor be wider or higher than this many pixels. */
export const MOST_BYTES = 2 ** 29;
export const MOST_SIDE = 2 ** 20;

/** No picture in color may have more pixels. */
export const MOST_PIXELS = 2 ** 26;
