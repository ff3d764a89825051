import { parseCssColor, rgbToHex } from '../paint/color';

/** Told apart from every colour that a text may name. */
const SENTINEL = '#010203';

type Context = OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D;

let context: Context | null | undefined;

/** The colour of any CSS text that the browser understands; null for what is no colour. */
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

/** What the context paints with: colours of other colour spaces stay as they were written. */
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
