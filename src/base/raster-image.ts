/** A picture as bytes: what decoders give, and what filters, encoders and printers take. */
export interface RasterImage {
  width: number;
  height: number;
  /** Red, green, blue and alpha of each pixel, row by row from the top; colours aren't multiplied by alpha. */
  data: Uint8ClampedArray<ArrayBuffer>;
  /** Pixels per inch, where a file says so. */
  ppi?: number;
  /** What the colours mean, where that isn't sRGB. */
  profile?: Uint8Array;
  /** The file has further pictures, which nobody reads. */
  isFirst?: boolean;
}

/** Red, green and blue, each from 0 to 255. */
export type PaletteColor = readonly [r: number, g: number, b: number];

/** A picture of at most 256 colours. */
export interface IndexedImage {
  palette: readonly PaletteColor[];
  /** The palette entry of each pixel, row by row from the top. */
  indices: Uint8Array;
  /** The entry of the pixels that show nothing; −1 without any. */
  transparent: number;
}
