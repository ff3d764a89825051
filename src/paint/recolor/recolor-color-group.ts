import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Swatch } from '../../core/document/node';
import type { SolidPaint } from '../../core/document/paint-types';
import type { ColorCount } from '../../engines/color/palettes/recolor-maps';
import { recolored } from '../../engines/paint/gradient-edits';
import { freeInkName } from '../../engines/paint/ink-names';
import { withoutSwatch } from '../../engines/paint/swatch-link';
import {
  addColorGroup,
  addSwatch,
  rgbSwatchName,
  swatchesOf,
  swatchGroupsOf,
  updateSwatch,
} from '../../engines/paint/swatches';

type SolidSwatch = Swatch & { paint: SolidPaint };

/** Returns the solid colors of a color group in its order. */
export function colorGroupColors(doc: DocumentView, groupId: string): ColorCount[] {
  const counts = new Map<string, number>();
  for (const { paint } of solidSwatches(doc, groupId)) {
    const color = paint.color.toLowerCase();
    counts.set(color, (counts.get(color) ?? 0) + 1);
  }
  return Array.from(counts, ([color, count]) => ({ color, count }));
}

/**
 * Recolors a color group and all artwork linked to its swatches, or with `asNew` creates a recolored copy of
 * the group. Returns the id of the recolored group, or null if the group doesn't exist.
 */
export function recolorColorGroup(
  doc: Document,
  groupId: string,
  change: (hex: string) => string,
  { asNew = false } = {},
): string | null {
  const group = swatchGroupsOf(doc).find(({ id }) => id === groupId);
  if (!group) return null;
  const swatches = solidSwatches(doc, groupId).map(swatch => {
    const color = change(swatch.paint.color);
    return { swatch, color, stays: color.toLowerCase() === swatch.paint.color.toLowerCase() };
  });
  if (asNew) {
    const id = addColorGroup(doc, `${group.name} copy`);
    for (const { swatch, color, stays } of swatches) {
      // A copied spot color stays a spot color, with a unique name based on the original.
      addSwatch(doc, {
        ...(swatch.spot && { spot: true, printAsProcess: swatch.printAsProcess }),
        ...(stays && { spotCmyk: swatch.spotCmyk }),
        name: swatch.spot ? freeInkName(doc, swatch.name) : stays ? swatch.name : rgbSwatchName(color),
        paint: stays ? withoutSwatch(swatch.paint) : { type: 'solid', color },
        group: id,
      });
    }
    return id;
  }
  for (const { swatch, color, stays } of swatches)
    if (!stays) updateSwatch(doc, swatch.id, { paint: recolored(swatch.paint, { color }) });
  return groupId;
}

function solidSwatches(doc: DocumentView, groupId: string): SolidSwatch[] {
  return swatchesOf(doc).filter(
    (swatch): swatch is SolidSwatch => swatch.group === groupId && swatch.paint.type === 'solid',
  );
}
