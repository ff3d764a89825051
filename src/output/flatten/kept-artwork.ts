import { sharedBounds } from '../../core/bounds/node-bounds';
import { intersectRect } from '../../core/bounds/rects';
import type { Document } from '../../core/document/document';
import type { Node, PathNode, TextNode } from '../../core/document/node';
import { makeAnchor } from '../../core/geometry/curves';
import { isLiveNode } from '../../core/live/live-kinds';
import { hasPathEffects } from '../../core/live/path-effects';
import type { PathItem } from '../../editing/operations/engine-shapes';
import { type BuiltItem, nodesFromSubpaths } from '../../editing/operations/results';
import { isTransparentPaint } from '../../engines/paint/gradient';
import { styledRanges } from '../../engines/type/layout/styled-ranges';
import { isThreaded } from '../../type/stories/story-frames';
import { wrapPolygons, wrappedNodes } from '../../type/wrap/text-wraps';
import { hasOwnPicture } from './blend-tree';
import { flatLeaves } from './flat-strokes';
import { hasTransparency } from './has-transparency';
import type { PicturedPlaces } from './pictured-places';

/**
 * Returns the strokes that can stay strokes: plain, opaque lines that nothing above them touches. They are
 * drawn above everything else.
 */
export function strokesKeptAsVector(
  doc: Document,
  ids: readonly string[],
  strokes: readonly PathItem[],
  places: PicturedPlaces,
): Set<string> {
  const levelOf = levelsIn(doc, ids, places);
  return new Set(
    strokes.filter(node => isPlainStroke(node) && levelOf(node) === 'above').map(({ id }) => id),
  );
}

/**
 * Returns the texts that can stay texts, either above all other artwork or, if only rasterized objects cover
 * them, beneath the raster image.
 */
export function textsKept(
  doc: Document,
  ids: readonly string[],
  places: PicturedPlaces,
): Record<Level, TextNode[]> {
  const levelOf = levelsIn(doc, ids, places);
  const isOpaque = (text: TextNode) =>
    !hasTransparency(doc, text) &&
    styledRanges(text).every(
      ({ style }) => !isTransparentPaint(style.fill) && !isTransparentPaint(style.stroke),
    );
  const texts = flatLeaves(doc, ids).filter(
    (node): node is TextNode =>
      node.type === 'text' && !isLiveNode(node) && !isThreaded(node) && isOpaque(node),
  );
  const order = doc.paintOrder();
  const wraps = wrappedNodes(doc, ids);
  const levels = new Map<string, Level>();
  const kept: TextNode[] = [];
  // From top to bottom, since texts can lie on other texts that are kept.
  for (const text of texts.reverse()) {
    const level = levelOf(text, levels);
    // Beneath the image, the text would wrap around objects that are now below it.
    const flowsAnew = level === 'beneath' && wraps.some(({ id }) => order.get(id)! < order.get(text.id)!);
    if (!level || flowsAnew) continue;
    levels.set(text.id, level);
    kept.unshift(text);
  }
  const on = (level: Level) => kept.filter(({ id }) => levels.get(id) === level);
  return { above: on('above'), beneath: on('beneath') };
}

/**
 * Returns invisible paths, by object id, that keep the text wrap of replaced objects. Texts that are kept
 * have their own wrap.
 */
export function wrapsKept(
  doc: Document,
  ids: readonly string[],
  texts: readonly TextNode[],
): Map<string, BuiltItem> {
  const wraps = new Map<string, BuiltItem>();
  for (const { id, textWrap } of wrappedNodes(doc, ids)) {
    if (texts.some(text => text.id === id)) continue;
    const outlines = wrapPolygons(doc, doc.get(id)).map(points => ({
      anchors: points.map(({ x, y }) => makeAnchor(x, y)),
      closed: true,
    }));
    const item = nodesFromSubpaths(outlines, { fill: null, stroke: null }, { textWrap });
    if (item) wraps.set(id, item);
  }
  return wraps;
}

/** Whether kept artwork is drawn above or beneath the raster image. */
type Level = 'above' | 'beneath';

/** Returns a function that tells at which level a leaf looks unchanged, or null if it doesn't at either. */
function levelsIn(
  doc: Document,
  ids: readonly string[],
  pictured: PicturedPlaces,
): (leaf: Node, kept?: ReadonlyMap<string, Level>) => Level | null {
  const leaves = flatLeaves(doc, ids);
  const order = new Map(leaves.map((leaf, place) => [leaf, place]));
  const bounds = leaves.map(leaf => sharedBounds(doc, leaf, 'painted'));
  return (leaf, kept) => {
    const place = order.get(leaf)!;
    const own = bounds[place];
    if (!own || isWithinEffects(doc, leaf)) return null;
    const covers = ({ id }: Node, i: number) => {
      const other = i > place ? bounds[i] : null;
      return (
        other &&
        intersectRect(other, own) &&
        (pictured.get(id) ?? [other]).some(box => intersectRect(box, own))
      );
    };
    const above = leaves
      .filter(covers)
      .map(({ id }) => kept?.get(id) ?? (pictured.has(id) ? 'beneath' : null));
    if (above.includes(null)) return null;
    return above.includes('beneath') ? 'beneath' : 'above';
  };
}

function isPlainStroke(node: PathItem): node is PathNode {
  const { stroke, strokeAlign = 'center', opacity = 1, blendMode = 'normal' } = node;
  return (
    node.type === 'path' &&
    strokeAlign === 'center' &&
    !node.arrowStart &&
    !node.arrowEnd &&
    stroke?.type === 'solid' &&
    (stroke.opacity ?? 1) === 1 &&
    opacity === 1 &&
    blendMode === 'normal' &&
    !hasPathEffects(node) &&
    !hasOwnPicture(node)
  );
}

function isWithinEffects(doc: Document, { id }: Node): boolean {
  return [...doc.ancestors(id)].some(node => {
    const { opacity = 1, blendMode = 'normal' } = node;
    return (
      opacity < 1 || blendMode !== 'normal' || (node.type === 'group' && node.clip) || hasOwnPicture(node)
    );
  });
}
