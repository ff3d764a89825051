import { geometricBounds } from '../../core/bounds/node-bounds';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import type { SolidPaint } from '../../core/document/paint-types';
import { mixInks } from '../../engines/paint/mix-inks';

export type BlendDirection = 'front' | 'horizontal' | 'vertical';

/**
 * Blends the fills between the first and last object, by stacking order or position. Returns the fills of the
 * objects in between, or null if fewer than three have a solid fill.
 */
export function blendFillColors(
  doc: DocumentView,
  targets: readonly Node[],
  direction: BlendDirection,
): Map<string, SolidPaint> | null {
  const filled = targets.flatMap((node, i) => {
    const { id, fill } = node;
    return fill?.type === 'solid' ? { id, fill, place: placeOf(doc, node, i, direction) } : [];
  });
  if (filled.length < 3) return null;
  filled.sort((a, b) => a.place - b.place);
  // In stacking order, filled objects are evenly spaced, even with other objects between them.
  if (direction === 'front') for (const [i, object] of filled.entries()) object.place = i;
  const [first, last] = [filled[0], filled.at(-1)!];
  const way = last.place - first.place;
  return new Map(
    filled
      .slice(1, -1)
      .map(({ id, place }) => [
        id,
        { type: 'solid', ...mixInks(first.fill, last.fill, way ? (place - first.place) / way : 0) },
      ]),
  );
}

function placeOf(doc: DocumentView, node: Node, index: number, direction: BlendDirection): number {
  if (direction === 'front') return -index;
  const { x, y, w, h } = geometricBounds(doc, node) ?? { x: 0, y: 0, w: 0, h: 0 };
  return direction === 'horizontal' ? x + w / 2 : y + h / 2;
}
