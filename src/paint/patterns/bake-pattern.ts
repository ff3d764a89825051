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

/** How many nodes all patterns of an exported document may become. */
const MOST_NODES = 400_000;

/** What was made of the patterns of an exported document, which those within patterns share. */
interface Bakery {
  left: number;
  arts: Map<PatternSwatch, DocumentView>;
}

const bakeries = new WeakMap<DocumentView, Bakery>();

/**
 * A node for files that know no patterns: a filled shape becomes the copies of the tile that it shows, clipped by it.
 * Strokes, texts and shapes with too many copies get the colour that stands for the pattern.
 */
export function bakePattern(node: Node, view: DocumentView, extra: Map<string, Node>): Node {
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
  // The copies and the line overprint by themselves.
  const { overprintFill: _, overprintStroke: __, ...rest } = withoutOwnArtwork(node);
  return { ...rest, type: 'group', clip: false, children } as Node;
}

function moveInto(node: Node, parent: string, extra: Map<string, Node>): Node {
  const moved = { ...node, parent };
  extra.set(node.id, moved);
  return moved;
}

/** The copies of a pattern's artwork that show in a shape, from bottom to top. */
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

/** The artwork of a tile as plain paths, groups and texts, made once for all its copies. */
function bakedArt(pattern: PatternSwatch, view: DocumentView, bakery: Bakery): DocumentView | null {
  const known = bakery.arts.get(pattern);
  if (known) return known;
  const art = enterPattern(() => {
    const baked = bakeDocument(patternArtDocument(view, pattern));
    bakeries.set(baked, bakery);
    // What is asked for in here knows how deep it lies in other patterns.
    baked.walk(() => true, baked.root.id);
    return baked;
  });
  if (art) bakery.arts.set(pattern, art);
  return art;
}

function bakeryOf(view: DocumentView): Bakery {
  let bakery = bakeries.get(view);
  if (!bakery) bakeries.set(view, (bakery = { left: MOST_NODES, arts: new Map() }));
  return bakery;
}

function withPlainPaints(node: Node, view: DocumentView): Node {
  const plain = (paint: Paint): Paint =>
    paint.type === 'pattern' ? patternRepresentativeColor(patternOfPaint(view, paint)) : paint;
  return { ...node, ...changeNodePaints([node], plain).get(node.id) } as Node;
}
