import { parseCssColor, rgbToHex } from '../paint/color';

/** An unlikely color, used to detect invalid ones. */
const SENTINEL = '#010203';

type Context = OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D;

let context: Context | null | undefined;

/** Parses any CSS color that the browser supports; null for an invalid one. */
export function resolveSvgColor(text: string): { hex: string; alpha: number } | null {
  const known = parseCssColor(text);
  if (known) return known;
  try {
    context ??= drawingContext();
    if (!context) return null;
    context.fillStyle = SENTINEL;
    context.fillStyle = text;
    const read = String(context.fillStyle);
    if (read === SENTINEL && text.trim().toLowerCase() !== SENTINEL) return null;
    return parseCssColor(read) ?? paintedColor(context);
  } catch {
    return null;
  }
}

/**
 * Returns the color that the context paints. Needed for colors of other color spaces, which `fillStyle`
 * returns as written.
 */
function paintedColor(canvas: Context) {
  canvas.clearRect(0, 0, 1, 1);
  canvas.fillRect(0, 0, 1, 1);
  const [r, g, b, alpha] = canvas.getImageData(0, 0, 1, 1).data;
  return { hex: rgbToHex({ r, g, b }), alpha: alpha / 255 };
}

function drawingContext(): Context | null {
  const settings: CanvasRenderingContext2DSettings = { willReadFrequently: true };
  if (typeof OffscreenCanvas !== 'undefined') return new OffscreenCanvas(1, 1).getContext('2d', settings);
  return typeof document === 'undefined' ? null : document.createElement('canvas').getContext('2d', settings);
}
