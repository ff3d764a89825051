const RASTER_DATA = /^data:image\/(?:png|jpe?g|webp|gif|bmp|avif)[;,]/i;

/**
 * Whether an address holds a picture made of pixels in itself. An SVG picture is a program: a few hundred bytes
 * of it can keep the browser busy for ever, and an address elsewhere tells its server who looks.
 */
export function isRasterData(address: unknown): address is string {
  return typeof address === 'string' && RASTER_DATA.test(address);
}
