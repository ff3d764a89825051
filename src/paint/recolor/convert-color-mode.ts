import type { Cmyk, Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { colorConverter, hexToRgb, rgbToHex } from '../model/color';
import { isGradientPaint } from '../model/gradient';
import { recolored } from '../model/gradient-edits';
import { linkedSwatchIds } from '../swatches/swatch-uses';
import { swatchById, updateSwatch } from '../swatches/swatches';
import { changeNodePaints, nodePaints } from './node-paints';
import { selectedColorTargets } from './recolor-nodes';

export type PaintColorMode = 'cmyk' | 'rgb';

const LABELS = { cmyk: 'Convert to CMYK', rgb: 'Convert to RGB' } as const;

/** The nearest ink in whole percent, and the colour that it prints as. */
function cmykRoundTrip(hex: string): { color: string; cmyk: Cmyk } {
  const { c, m, y, k } = colorConverter.toCmyk(hexToRgb(hex));
  const cmyk = { c: Math.round(c), m: Math.round(m), y: Math.round(y), k: Math.round(k) };
  return { color: rgbToHex(colorConverter.toRgb(cmyk)), cmyk };
}

/** The paint in another colour mode; the same record when it is in that mode already. */
export function convertPaintColorMode(paint: Paint, mode: PaintColorMode): Paint {
  if (paint.type === 'solid') {
    if ((paint.mode ?? 'rgb') === mode && !!paint.cmyk === (mode === 'cmyk')) return paint;
    const { cmyk: _, ...plain } = paint;
    if (mode === 'rgb') return { ...plain, mode };
    const ink = cmykRoundTrip(paint.color);
    // What follows a swatch has the colour that the swatch was given.
    return { ...plain, ...ink, ...(paint.swatchId && { color: paint.color }), mode };
  }
  if (mode === 'rgb' || !isGradientPaint(paint)) return paint;
  const stops = paint.stops.map(stop => {
    const { color } = cmykRoundTrip(stop.color);
    return stop.swatchId || color === stop.color.toLowerCase() ? stop : recolored(stop, { color });
  });
  return stops.every((stop, i) => stop === paint.stops[i]) ? paint : { ...paint, stops };
}

/**
 * Converts the colours of the selected artwork, and with them the swatches that they follow, as one undo step. Answers
 * how many objects have changed.
 */
export function convertSelectionColorMode(editor: Editor, mode: PaintColorMode): number {
  const { doc } = editor;
  return doc.transact(LABELS[mode], () => {
    const paints = selectedColorTargets(editor).flatMap(nodePaints);
    for (const id of new Set(paints.flatMap(linkedSwatchIds))) {
      const swatch = swatchById(doc, id);
      if (!swatch || (swatch.mode ?? 'rgb') === mode) continue;
      const { paint } = swatch;
      const ink = paint.type === 'solid' && mode === 'cmyk' && cmykRoundTrip(paint.color);
      updateSwatch(doc, id, { mode, ...(ink && { paint: recolored(paint, { color: ink.color }) }) });
    }
    const patches = changeNodePaints(selectedColorTargets(editor), paint =>
      convertPaintColorMode(paint, mode),
    );
    doc.updateAll(patches);
    return patches.size;
  });
}
