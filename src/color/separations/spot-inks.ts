import { isFiniteNumber } from '../../base/numbers';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, Swatch } from '../../core/document/node';
import type { Cmyk, SolidPaint } from '../../core/document/paint-types';
import { swatchesOf } from '../../engines/paint/swatches';

/** An ink that is printed with a plate of its own. */
export interface SpotInk {
  /** That of its swatch. */
  id: string;
  name: string;
  /** `#rrggbb` */
  color: string;
  /** What stands in for it in process inks, where the document or the ink itself says so. */
  cmyk?: Cmyk;
}

export type SpotSwatch = Swatch & { paint: SolidPaint };

/** The swatches that are spot inks, those that are printed with the process inks included. */
export function spotSwatches(doc: DocumentView): SpotSwatch[] {
  return swatchesOf(doc).filter(({ spot, paint }) => spot && paint?.type === 'solid') as SpotSwatch[];
}

/** The inks with plates of their own, in the order of the swatches. */
export function spotInks(doc: DocumentView): SpotInk[] {
  const definitions = spotCmykDefinitions(doc);
  return spotSwatches(doc)
    .filter(({ printAsProcess }) => !printAsProcess)
    .map(({ id, name, paint }) => {
      // One that was mixed of process inks is converted to just these, so they stand in for its plate, too.
      const defined = definitions.get(id) ?? paint.cmyk;
      const ink: SpotInk = { id, name: name || 'Spot', color: paint.color };
      if (defined) ink.cmyk = { c: defined.c, m: defined.m, y: defined.y, k: defined.k };
      return ink;
    });
}

/** The process inks that stand in for each spot ink; none where the press decides. */
export function spotCmykDefinitions(doc: DocumentView): Map<string, Cmyk & { color: string }> {
  const definitions = new Map<string, Cmyk & { color: string }>();
  if (doc.root.spotColors?.definition !== 'cmyk') return definitions;
  for (const { id, spotCmyk, paint } of spotSwatches(doc)) {
    const { c, m, y, k } = spotCmyk ?? ({} as Partial<Cmyk>);
    if ([c, m, y, k].every(isFiniteNumber))
      definitions.set(id, { c, m, y, k, color: paint.color } as Cmyk & { color: string });
  }
  return definitions;
}

/** A root whose spot inks are printed with the process inks; other nodes stay as they are. */
export function printSpotsAsProcess(node: Node): Node {
  if (node.type !== 'root' || !node.swatches?.some(({ spot }) => spot)) return node;
  return { ...node, swatches: node.swatches.map(swatch => ({ ...swatch, printAsProcess: true })) };
}
