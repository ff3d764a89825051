import type { Swatch } from '../../core/document/node';
import type { ColorFields, Paint } from '../../core/document/paint-types';
import type { Editor } from '../../core/editor/editor';
import { type ChosenColor, chosenColor, colorOfInks } from '../../engines/paint/chosen-color';
import { colorConverter, hexToRgb } from '../../engines/paint/color';
import { isGradientPaint } from '../../engines/paint/gradient';
import { namedInks } from '../../engines/paint/named-inks';
import { changeNodePaints, nodePaints } from '../../engines/paint/node-paints';
import { linkedSwatchIds } from '../../engines/paint/swatch-uses';
import { swatchById, updateSwatch } from '../../engines/paint/swatches';
import { selectedColorTargets } from './recolor-nodes';

export type PaintColorMode = 'cmyk' | 'rgb';

const LABELS = { cmyk: 'Convert to CMYK', rgb: 'Convert to RGB' } as const;

/**
 * Returns the nearest CMYK color with its screen preview. Pure black becomes 100% K and stays black on
 * screen.
 */
function cmykRoundTrip(color: string): ChosenColor {
  const cmyk = namedInks({ color }, true);
  return cmyk ? chosenColor({ color, cmyk }) : colorOfInks(colorConverter.toCmyk(hexToRgb(color)));
}

/** Converts a paint to another color mode. Returns the same record if it already has that mode. */
export function convertPaintColorMode(paint: Paint, mode: PaintColorMode): Paint {
  if (paint.type === 'solid') return convertColorMode(paint, mode);
  if (!isGradientPaint(paint)) return paint;
  const stops = paint.stops.map(stop => convertColorMode(stop, mode));
  return stops.every((stop, i) => stop === paint.stops[i]) ? paint : { ...paint, stops };
}

function convertColorMode<T extends ColorFields>(record: T, mode: PaintColorMode): T {
  if ((record.mode ?? 'rgb') === mode && !!record.cmyk === (mode === 'cmyk')) return record;
  const { cmyk: _, ...plain } = record;
  if (mode === 'rgb') return { ...plain, mode } as T;
  // A paint that is linked to a swatch keeps the swatch's display color.
  return { ...plain, ...cmykRoundTrip(record.color), ...(record.swatchId && { color: record.color }) } as T;
}

/**
 * A spot color keeps its display color and gets its own CMYK definition, which may differ from the converted
 * values.
 */
function convertSwatchPaint({ paint, spotCmyk }: Swatch, mode: PaintColorMode): Paint {
  if (mode === 'rgb' || !spotCmyk || paint.type !== 'solid') return convertPaintColorMode(paint, mode);
  return paint.cmyk ? paint : { ...paint, mode, cmyk: { ...spotCmyk } };
}

/**
 * Converts the colors of the selected artwork and its linked swatches, as one undo step. Returns the number
 * of changed objects.
 */
export function convertSelectionColorMode(editor: Editor, mode: PaintColorMode): number {
  const { doc } = editor;
  return doc.transact(LABELS[mode], () => {
    const paints = selectedColorTargets(editor).flatMap(nodePaints);
    for (const id of new Set(paints.flatMap(linkedSwatchIds))) {
      const swatch = swatchById(doc, id);
      if (!swatch) continue;
      const paint = swatch.paint.type === 'solid' ? convertSwatchPaint(swatch, mode) : swatch.paint;
      // A swatch's mode also determines which sliders edit it, so it changes even if the paint doesn't.
      if (paint === swatch.paint && (swatch.mode ?? 'rgb') === mode) continue;
      updateSwatch(doc, id, { mode, paint });
    }
    const patches = changeNodePaints(selectedColorTargets(editor), paint =>
      convertPaintColorMode(paint, mode),
    );
    doc.updateAll(patches);
    return patches.size;
  });
}
