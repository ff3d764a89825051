/*
 * Applies a `clip-path` value to nodes of the imported artwork and returns the ids that stand for
 * the result. A reference to a clip path is read into pieces, which become either one clipping
 * object or, if some of several pieces are clipped themselves, a mask of white shapes. Clips on
 * the clip path itself are then applied to that result by recursion, with the set of clip paths in
 * use passed down to end cycles. Any other value is tried as a CSS shape.
 */
import { reverseAnchors, signedArea, transformAnchors } from '../../../core/geometry/curves';
import { invertMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Subpath } from '../../../core/geometry/types';
import { basicClipShape } from './basic-clip-shapes';
import { type ClipPiece, clipGeometry, obbTransform } from './clip-geometry';
import { isGiven } from './computed-style';
import { styleWhereDefined } from './defined-style';
import type { ImportedArtwork } from './imported-artwork';
import { solidPaint } from './solid-paint';
import { elementTransform, type Steps, type SvgSource, type WalkContext } from './svg-source';

/** Applies an element's `clip-path` to its nodes. Returns no ids if the clip path has no area. */
export function* applyClip(
  source: SvgSource,
  value: string,
  ids: string[],
  context: WalkContext,
): Steps<string[]> {
  const { art } = source;
  const element = source.referenced(value, 'clipPath');
  if (!element) return clipToShape(art, value, ids, context);
  // A clip path that refers back to itself would recurse forever, so its second occurrence leaves
  // the nodes as they are.
  if (context.useStack.has(element)) return ids;
  const style = styleWhereDefined(source, element);
  const own = elementTransform(element, style, source);
  // Kept apart from `ctm`, because a further clip on the clip path element must not be scaled by
  // the bounding box units added below.
  const space = own ? multiplyMatrix(context.ctm, own) : context.ctm;
  let ctm = space;
  if (element.getAttribute('clipPathUnits') === 'objectBoundingBox') {
    const units = obbTransform(source, context.ctm, ids);
    if (!units) return ids;
    ctm = multiplyMatrix(space, units);
  }
  const pieces = yield* clipGeometry(source, element, ctm, style);
  if (!pieces.length) return [];

  // A copy, so that the caller's set doesn't change and the same clip path can be used again
  // elsewhere.
  const useStack = new Set(context.useStack).add(element);
  // With several pieces, the clip of one must not cut the others. A single piece needs no mask,
  // since clipping the result once more by its clip gives the same intersection.
  const isEachClipped = pieces.length > 1 && pieces.some(piece => isGiven(piece.style['clip-path']));
  let clipped = isEachClipped
    ? yield* maskWithPieces(source, ids, pieces, { ...context, useStack })
    : [clipTo(art, ids, pieces)];
  const clips = [{ style, ctm: space }, ...(pieces.length === 1 ? pieces : [])];
  for (const each of clips) {
    const further = each.style['clip-path'];
    // Each round narrows what the last one returned, and stops mattering once no ids are left.
    if (clipped.length && isGiven(further))
      clipped = yield* applyClip(source, further, clipped, { ...context, ctm: each.ctm, useStack });
  }
  return clipped;
}

/**
 * Masks the nodes with white shapes. Needed if the shapes are themselves clipped, since they can't form one
 * clipping path.
 */
function* maskWithPieces(
  source: SvgSource,
  ids: string[],
  pieces: readonly ClipPiece[],
  context: WalkContext,
): Steps<string[]> {
  const { art } = source;
  const shown: string[] = [];
  for (const { style, ctm, subpaths, rule, texts } of pieces) {
    const shapes = subpaths.length ? [art.path(subpaths, rule)] : texts;
    for (const id of shapes) art.update(id, { fill: solidPaint('#ffffff', 1), stroke: null });
    const clip = style['clip-path'];
    // A piece without a clip gives a plain array, and one with a clip gives a generator that still
    // has to be run, hence the check below.
    const area = isGiven(clip) ? applyClip(source, clip, shapes, { ...context, ctm }) : shapes;
    shown.push(...(Array.isArray(area) ? area : yield* area));
  }
  return shown.length ? [art.mask(ids, shown)] : [];
}

/** Clips to a CSS basic shape. */
function clipToShape(art: ImportedArtwork, value: string, ids: string[], { ctm }: WalkContext): string[] {
  // The box is measured in the element's user space, where the lengths of the shape apply. The
  // anchors are moved to the document only afterwards, so rotation and skew affect the finished
  // shape. An unresolved `url` leaves the nodes unclipped.
  const box = /^url/i.test(value) ? null : art.boundsIn(invertMatrix(ctm), ids);
  const anchors = box && basicClipShape(value, box);
  return anchors?.length
    ? [art.clip(ids, [{ anchors: transformAnchors(anchors, ctm), closed: true }], 'nonzero')]
    : ids;
}

/** Clips with live text where a clip path has text, so that it stays editable. */
function clipTo(art: ImportedArtwork, ids: string[], pieces: readonly ClipPiece[]): string {
  const texts = pieces.flatMap(piece => piece.texts);
  const shapes = pieces.filter(piece => piece.subpaths.length);
  // Shapes with their own holes can't be merged into one path.
  const areApart = shapes.length > 1 && shapes.some(({ rule }) => rule === 'evenodd');
  // Without any even-odd piece, all shapes share one nonzero path. Otherwise each gets its own
  // path and rule: in a joint even-odd path, a spot covered by two shapes would count 2 and become
  // a hole.
  const areas = areApart ? shapes.map(shape => [shape]) : shapes.length ? [shapes] : [];
  const clips = areas.map(area => art.path(area.flatMap(clockwise), area[0].rule));
  const all = [...texts, ...clips];
  return art.clipWith(ids, all.length > 1 ? art.group(all) : all[0]);
}

/** Makes outlines run clockwise. Opposite directions would cut holes where shapes overlap. */
function clockwise({ subpaths }: ClipPiece): Subpath[] {
  // The sum decides for the whole piece, so holes keep running against their outline. Areas of
  // -100 and 25 add up to -75, and reversing both gives 100 and -25.
  const area = subpaths.reduce((sum, { anchors }) => sum + signedArea(anchors), 0);
  if (area >= 0) return subpaths;
  return subpaths.map(({ anchors, closed }) => ({ anchors: reverseAnchors(anchors), closed }));
}
