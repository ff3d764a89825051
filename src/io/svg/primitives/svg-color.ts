import { parseCssColor } from '../../../paint/model/color';

/** Told apart from every colour that a text may name. */
const SENTINEL = '#010203';

let context: OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D | null | undefined;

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
    return read === SENTINEL && text.trim().toLowerCase() !== SENTINEL ? null : parseCssColor(read);
  } catch {
    return null;
  }
}

function drawingContext() {
  if (typeof OffscreenCanvas !== 'undefined') return new OffscreenCanvas(1, 1).getContext('2d');
  return typeof document === 'undefined' ? null : document.createElement('canvas').getContext('2d');
}
