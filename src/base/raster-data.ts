const RASTER_DATA = /^data:image\/(?:png|jpe?g|webp|gif|bmp|avif)[;,]/i;

/**
 * Whether a value is a `data:` URL of a pixel image. Excludes SVG, since a few hundred bytes can keep the
 * browser busy forever, and external URLs, since they reveal the viewer to their server.
 */
export function isRasterData(address: unknown): address is string {
  return typeof address === 'string' && RASTER_DATA.test(address);
}
