import type { Document } from '../../core/document/document';
import type { Node, Swatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { changeNodePaints } from '../../paint/model/node-paints';
import { ensurePattern } from '../../paint/model/pattern-definitions';
import { repointPaint } from '../../paint/model/swatch-link';
import { swatchById, swatchesOf } from '../../paint/model/swatches';
import { patternSwatch } from '../import-document';
import type { PlaceResult } from '../import-types';

/**
 * Gives the document the spot inks and patterns of placed artwork, inside a transaction, and answers the artwork's nodes.
 * An ink is known by its name: where the document has one of that name, the artwork follows it.
 */
export function takeOverSwatches(
  doc: Document,
  { swatches: spots = [], patterns = [] }: Pick<PlaceResult, 'swatches' | 'patterns'>,
  nodes: readonly Node[],
): readonly Node[] {
  const inks = new Map<string, string>();
  for (const { id, name, spot } of swatchesOf(doc)) if (spot && !inks.has(name)) inks.set(name, id);
  const added: Swatch[] = [];
  const known = new Map<string, string>();
  for (const spot of spots) {
    const ink = inks.get(spot.name);
    if (ink) known.set(spot.id, ink);
    else {
      inks.set(spot.name, spot.id);
      added.push(spot);
    }
  }
  for (const pattern of patterns) ensurePattern(doc, pattern);
  added.push(...patterns.map(patternSwatch));
  if (added.length) doc.updateRoot({ swatches: [...swatchesOf(doc), ...added] });
  if (!known.size) return nodes;

  const follow = (paint: Paint) =>
    [...known].reduce(
      (changed, [from, to]) =>
        repointPaint(
          changed,
          id => id === from,
          () => swatchById(doc, to)?.paint,
          to,
        ),
      paint,
    );
  const patches = changeNodePaints(nodes, follow);
  return nodes.map(node => (patches.has(node.id) ? ({ ...node, ...patches.get(node.id) } as Node) : node));
}
