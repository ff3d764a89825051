import { getOrMake } from '../../base/get-or-make';
import { sharedBounds } from '../../core/bounds/node-bounds';
import { ENLARGED } from '../../core/bounds/transform-options';
import { transformIntoVirtual } from '../../core/bounds/virtual-copies';
import { isPathOrCompound } from '../../core/document/appearance';
import { createGroup } from '../../core/document/create-node';
import type { DocumentView } from '../../core/document/document-view';
import { newVirtualId } from '../../core/document/ids';
import type { CompoundNode, Node, PathNode } from '../../core/document/node';
import type { Paint, PatternPaint } from '../../core/document/paint-types';
import { changeNodePaints } from '../../engines/paint/node-paints';
import { type PatternSwatch, patternOfPaint } from '../../engines/paint/pattern-definitions';
import { bakeDocument, withoutOwnArtwork } from '../../io/baked-document';
import { patternArtDocument, patternRepresentativeColor } from './pattern-art';
import { copiesCovering, overprintingArt } from './pattern-copies';
import { enterPattern } from './pattern-nesting';

/** The most nodes that all patterns of an exported document may expand to. */
const MOST_NODES = 400_000;

/** The expanded patterns of an exported document, shared with nested patterns. */
interface Bakery {
  left: number;
  arts: Map<PatternSwatch, DocumentView>;
}

const bakeries = new WeakMap<DocumentView, Bakery>();

/**
 * Expands a pattern fill for formats without patterns: the shape becomes a group of tile copies, clipped by
 * the shape. Strokes, texts and shapes with too many copies get the pattern's representative color.
 */
export function bakePatternFill(node: Node, view: DocumentView, extra: Map<string, Node>): Node {
  const plain = withPlainPaints(node, view);
  const { fill } = node;
  if (fill?.type !== 'pattern' || !isPathOrCompound(node)) return plain;
  const pattern = patternOfPaint(view, fill);
  const copies = pattern ? bakeCopies(node, fill, pattern, view, extra) : [];
  if (copies === 'too many') return plain;
  if (!copies.length) return { ...plain, fill: null } as Node;

  const inner = { name: '', opacity: 1, blendMode: 'normal', effects: [], opacityMask: undefined } as const;
  const part = (parent: string, paints: Partial<PathNode>): Node => {
    const id = newVirtualId(node.id);
    const copy = { ...plain, ...inner, ...paints, id, parent } as Node;
    extra.set(id, copy);
    return copy;
  };
  const group = (parent: string, clip: boolean, fillWith: (id: string) => Node[]): Node => {
    const id = newVirtualId(node.id);
    const made = { ...createGroup([], { id, clip }), parent, children: fillWith(id).map(child => child.id) };
    extra.set(id, made);
    return made;
  };
  const clipped = group(node.id, true, id => [
    group(id, false, tiles => copies.map(copy => moveInto(copy, tiles, extra))),
    part(id, { fill: { type: 'solid', color: '#000000' }, stroke: null }),
  ]);
  const children = [clipped.id];
  if (node.stroke && node.strokeWidth > 0) children.push(part(node.id, { fill: null }).id);
  // The tile copies and the stroke already overprint individually.
  const { overprintFill: _, overprintStroke: __, ...rest } = withoutOwnArtwork(node);
  return { ...rest, type: 'group', clip: false, children } as Node;
}

function moveInto(node: Node, parent: string, extra: Map<string, Node>): Node {
  const moved = { ...node, parent };
  extra.set(node.id, moved);
  return moved;
}

/** Returns the copies of the pattern's artwork that are visible in a shape, from bottom to top. */
function bakeCopies(
  node: PathNode | CompoundNode,
  fill: PatternPaint,
  pattern: PatternSwatch,
  view: DocumentView,
  extra: Map<string, Node>,
): Node[] | 'too many' {
  const places = copiesCovering(view, pattern, fill, sharedBounds(view, node, 'geometric'));
  if (!places) return 'too many';
  const bakery = bakeryOf(view);
  const art = places.length ? bakedArt(pattern, view, bakery) : null;
  if (!art) return [];
  const tile = node.overprintFill ? overprintingArt(art) : art;
  let nodes = 0;
  tile.walk(() => void nodes++, tile.root.id);
  if (nodes * places.length > bakery.left) return 'too many';
  bakery.left -= nodes * places.length;
  return places.flatMap(matrix =>
    tile.root.children.flatMap(id => {
      const root = tile.get(id);
      return root && !root.hidden
        ? transformIntoVirtual(tile, root, matrix, extra, { base: id, options: ENLARGED })
        : [];
    }),
  );
}

/** Returns a tile's artwork as plain paths, groups and texts. Cached for all copies. */
function bakedArt(pattern: PatternSwatch, view: DocumentView, bakery: Bakery): DocumentView | null {
  const known = bakery.arts.get(pattern);
  if (known) return known;
  const art = enterPattern(() => {
    const baked = bakeDocument(patternArtDocument(view, pattern));
    bakeries.set(baked, bakery);
    // Visit all nodes now, while the nesting depth is known: they are generated on first access.
    baked.walk(() => true, baked.root.id);
    return baked;
  });
  if (art) bakery.arts.set(pattern, art);
  return art;
}

function bakeryOf(view: DocumentView): Bakery {
  return getOrMake(bakeries, view, () => ({ left: MOST_NODES, arts: new Map() }));
}

function withPlainPaints(node: Node, view: DocumentView): Node {
  const plain = (paint: Paint): Paint =>
    paint.type === 'pattern' ? patternRepresentativeColor(patternOfPaint(view, paint)) : paint;
  return { ...node, ...changeNodePaints([node], plain).get(node.id) } as Node;
}
