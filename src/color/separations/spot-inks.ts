import { isFiniteNumber } from '../../base/numbers';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, Swatch } from '../../core/document/node';
import type { Cmyk, SolidPaint } from '../../core/document/paint-types';
import { swatchesOf } from '../../engines/paint/swatches';

/** An ink with its own plate. */
export interface SpotInk {
  /** The id of the ink's swatch. */
  id: string;
  name: string;
  /** `#rrggbb` */
  color: string;
  /** The process equivalent, if the document or the swatch defines one. */
  cmyk?: Cmyk;
}

export type SpotSwatch = Swatch & { paint: SolidPaint };

/** Returns all spot swatches, including those printed with process inks. */
export function spotSwatches(doc: DocumentView): SpotSwatch[] {
  return swatchesOf(doc).filter(({ spot, paint }) => spot && paint?.type === 'solid') as SpotSwatch[];
}

/** Returns the inks with their own plates, in swatch order. */
export function spotInks(doc: DocumentView): SpotInk[] {
  const definitions = spotCmykDefinitions(doc);
  return spotSwatches(doc)
    .filter(({ printAsProcess }) => !printAsProcess)
    .map(({ id, name, paint }) => {
      // A color mixed from process inks keeps exactly these as its equivalent.
      const defined = definitions.get(id) ?? paint.cmyk;
      const ink: SpotInk = { id, name: name || 'Spot', color: paint.color };
      if (defined) ink.cmyk = { c: defined.c, m: defined.m, y: defined.y, k: defined.k };
      return ink;
    });
}

/** Returns the defined process equivalents of spot inks. Empty if the press profile determines them. */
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

/** Returns a root whose spot inks print with process inks. Other nodes are unchanged. */
export function printSpotsAsProcess(node: Node): Node {
  if (node.type !== 'root' || !node.swatches?.some(({ spot }) => spot)) return node;
  return { ...node, swatches: node.swatches.map(swatch => ({ ...swatch, printAsProcess: true })) };
}
