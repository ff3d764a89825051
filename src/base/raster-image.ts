/** An image as pixels, used by decoders, filters, encoders and printing. */
export interface RasterImage {
  width: number;
  height: number;
  /**
   * Red, green, blue and alpha of each pixel, row by row from the top. Colors aren't premultiplied by alpha.
   */
  data: Uint8ClampedArray<ArrayBuffer>;
  /** Pixels per inch, if the file specifies it. */
  ppi?: number;
  /** The color profile, if it isn't sRGB. */
  profile?: Uint8Array;
  /** The file contains further images, which are ignored. */
  isFirst?: boolean;
}

/** Red, green and blue, each from 0 to 255. */
export type PaletteColor = readonly [r: number, g: number, b: number];

/** An image with at most 256 colors. */
export interface IndexedImage {
  palette: readonly PaletteColor[];
  /** The palette entry of each pixel, row by row from the top. */
  indices: Uint8Array;
  /** Palette index of transparent pixels; −1 if there are none. */
  transparent: number;
}
