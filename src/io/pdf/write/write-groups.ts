/*
 * Turns a group or layer into PDF operators, choosing how to clip by what the clip is made of.
 * Without a clip, the members go straight into the context. A clip whose letters have no known
 * outline turns the whole group into a picture. Otherwise `clipShape` gathers the outline from
 * paths, text and nested groups, and `clipOps` turns it into a clip that lasts from `q` to `Q`,
 * around either the members themselves or one form that holds them.
 */
import { clippingPath, sharedBounds } from '../../../core/bounds/node-bounds';
import { intersectRect } from '../../../core/bounds/rects';
import { isPathOrCompound } from '../../../core/document/appearance';
import { childRecords } from '../../../core/document/document-view';
import type { GroupNode, LayerNode, Node } from '../../../core/document/node';
import { reverseAnchors, signedArea } from '../../../core/geometry/curves';
import type { Subpath } from '../../../core/geometry/types';
import { clipsAsShown } from '../../../core/live/clipping-parts';
import { hasPathEffects, rawSubpaths } from '../../../core/live/path-effects';
import { placedContours } from '../../../core/text/glyph-shapes';
import { unbaked } from '../../baked-document';
import { type PaintContext, PLAIN_LOOK } from './paint-context';
import { pathOps, rectOps } from './path-operators';
import type { PdfFilePainter } from './pdf-file-painter';
import { letterlike } from './pictured-letters';
import { showPicture } from './pictures-of-nodes';
import { isClippedByPicture } from './way-of';
import { groupEntries } from './write-apart';
import { writeKnockout } from './write-knockout';
import { paintGeometry } from './write-paths';

/** Writes the content of a group or layer. */
export async function writeGroup(
  painter: PdfFilePainter,
  context: PaintContext,
  node: GroupNode | LayerNode,
): Promise<void> {
  const clip = node.type === 'group' && node.clip ? clippingPath(painter.doc, node) : undefined;
  if (!clip) {
    await writeMembers(painter, context, node, node.children);
    return;
  }
  if (clipsByUnknownLetters(painter, clip)) {
    // The caller applies the opacity, effects and mask of the group.
    const alone = { ...node, opacity: 1, blendMode: 'normal', effects: undefined, opacityMask: undefined };
    await showPicture(painter, context, alone as Node);
    return;
  }
  // The clip is the last child. It supplies only the outline, so it isn't written with the other
  // members.
  const others = node.children.slice(0, -1);
  const bounds = sharedBounds(painter.doc, clip, 'geometric');
  // This rectangle only tells members what can be seen, for example to crop images. Without one,
  // the outer clip is kept, and the exact cut still comes from the operators of `clipOps`.
  const inside = bounds && (context.clip ? intersectRect(context.clip, bounds) : bounds);
  const clipped: PaintContext = inside ? { ...context, clip: inside } : context;
  const isApart = isClippedByPicture(painter.doc, node) && !painter.isFlat;
  if (!isApart) {
    const region = clipOps(painter, clip);
    // A clip without area hides everything, so the border is skipped too.
    if (!region) return;
    // `Q` undoes the graphics state set since `q`, so `chosen` has to go back with it. It is
    // copied because `clipped` shares the same object, which members could change in place.
    const chosen = { ...context.chosen };
    context.ops.push(`q\n${region}`);
    await writeMembers(painter, clipped, node, others);
    context.ops.push('Q\n');
    context.chosen = chosen;
    // Comes after `Q`, or the clip would cut the stroke: a centered one of width 4 would lose its
    // outer 2.
    await writeBorder(painter, context, clip);
    return;
  }
  const inner = painter.context(clipped);
  await writeMembers(painter, inner, node, others);
  const whole = sharedBounds(painter.doc, node, 'painted') ?? context.cull;
  const form = painter.form(inner, whole, groupEntries(painter, node));
  if (form === null) return;
  const region = clipOps(painter, clip);
  if (region) {
    context.ops.push(`q\n${region}`);
    painter.show(context, form, null);
    context.ops.push('Q\n');
  }
}

/** Whether a clip contains letters whose outlines only the canvas knows. */
function clipsByUnknownLetters(painter: PdfFilePainter, clip: Node): boolean {
  if (clip.type === 'group')
    return childRecords(painter.doc, clip).some(child => clipsByUnknownLetters(painter, child));
  if (clip.type !== 'text' || !clip.text.trim()) return false;
  const items = painter.texts?.get(clip.id);
  // Text without recorded items counts as unknown. An item without a shape matters only if
  // `letterlike` finds something in its text.
  return !items || items.some(({ shape, text }) => !shape && letterlike(text).length > 0);
}

async function writeMembers(
  painter: PdfFilePainter,
  context: PaintContext,
  group: Node,
  ids: readonly string[],
): Promise<void> {
  if (group.knockout && !painter.isFlat) await writeKnockout(painter, context, ids);
  else await painter.nodes(context, ids);
}

/** Strokes the clipping path above the clipped content. Its fill is never drawn. */
async function writeBorder(painter: PdfFilePainter, context: PaintContext, clip: Node): Promise<void> {
  const path = unbaked(clip);
  if (!isPathOrCompound(path) || path.hidden || !(path.strokeWidth > 0)) return;
  // An open path has no inside or outside to align a stroke to.
  const hasSides = path.type === 'compound' || path.closed;
  await paintGeometry(painter, context, path, PLAIN_LOOK, {
    subpaths: rawSubpaths(painter.doc, path),
    fill: null,
    stroke: path.stroke,
    strokeAlign: hasSides ? path.strokeAlign : 'center',
  });
}

/** Returns operators that clip to a node; null if it has no area. */
function clipOps(painter: PdfFilePainter, node: Node): string | null {
  const { subpaths, evenOdd } = clipShape(painter, node);
  const path = pathOps(subpaths);
  // `W` narrows the clip to the path, by the even-odd rule if starred, and `n` ends the path
  // without painting it.
  if (path) return `${path}W${evenOdd ? '*' : ''} n\n`;
  // Other nodes without an outline, such as images, clip with their bounds. Empty paths and groups
  // give null.
  const bounds =
    node.type === 'group' ? null : !isPathOrCompound(node) && sharedBounds(painter.doc, node, 'geometric');
  return bounds ? `${rectOps(bounds)}W n\n` : null;
}

interface ClipShape {
  subpaths: readonly Subpath[];
  evenOdd: boolean;
}

/**
 * Returns the outline that a node clips with. As on the canvas, this includes effects on the path but not its
 * paints.
 */
function clipShape(painter: PdfFilePainter, baked: Node): ClipShape {
  const source = unbaked(baked);
  const node = clipsAsShown(source) || hasPathEffects(source) ? baked : source;
  if (isPathOrCompound(node))
    return {
      subpaths: rawSubpaths(painter.doc, node),
      evenOdd: node.type === 'compound' && node.fillRule === 'evenodd',
    };
  if (node.type === 'text') {
    const items = painter.texts?.get(node.id) ?? [];
    return { subpaths: items.flatMap(placedContours), evenOdd: false };
  }
  if (node.type !== 'group') return { subpaths: [], evenOdd: false };
  const parts = childRecords(painter.doc, node).map(child => clipShape(painter, child));
  // A single part keeps its own fill rule. Several are joined under the nonzero rule, where two
  // overlapping parts count 1 + 1 = 2 and stay filled; even-odd would leave a hole there.
  if (parts.length === 1) return parts[0];
  return { subpaths: parts.flatMap(part => alike(part.subpaths)), evenOdd: false };
}

/** Gives outlines a common direction, since opposite ones would cut holes where they overlap. */
function alike(subpaths: readonly Subpath[]): readonly Subpath[] {
  // The outline with the largest area, whatever its sign, sets the direction. With areas of -100
  // and 20 the result is -100, so both are reversed to 100 and -20, and the inner one remains a
  // hole.
  const largest = subpaths.reduce((area, { anchors }) => {
    const own = signedArea(anchors);
    return Math.abs(own) > Math.abs(area) ? own : area;
  }, 0);
  if (largest >= 0) return subpaths;
  return subpaths.map(({ anchors, closed }) => ({ anchors: reverseAnchors(anchors), closed }));
}
