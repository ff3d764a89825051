/** A picture as bytes: what decoders give, and what filters, encoders and printers take. */
export interface RasterImage {
  width: number;
  height: number;
  /** Red, green, blue and alpha of each pixel, row by row from the top; colours aren't multiplied by alpha. */
  data: Uint8ClampedArray<ArrayBuffer>;
  /** Pixels per inch, where a file says so. */
  ppi?: number;
}
