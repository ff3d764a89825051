/*
 * Turns `clip-path` and `mask` references into one clipping path around the given nodes. Both read
 * the referenced element into pieces with `clipGeometry`, then join the outlines of these under a
 * single fill rule. A mask first has its pieces sorted by tone, and is converted only if the
 * result can be expressed as a plain area. References that can't be resolved and masks that can't
 * be converted return the ids unchanged.
 */
import { commonRect, containsRect } from '../../../core/bounds/rects';
import { subpathBounds } from '../../../core/geometry/curves';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect, Subpath } from '../../../core/geometry/types';
import { hexToRgb } from '../../../paint/model/color';
import { parseOpacity } from '../primitives/lengths';
import { resolveSvgColor } from '../primitives/svg-color';
import { boxUnits, type ClipPiece, clipGeometry } from './clip-geometry';
import type { ComputedStyle } from './computed-style';
import { elementTransform, type Steps, type SvgSource } from './svg-source';

/** Where a decorated element stands: its own matrix, and the style of what is around it. */
export interface Decorated {
  /**
   * Leads from the element's user space to that of the artwork, and also serves to measure its
   * bounding box.
   */
  ctm: Matrix;
  /**
   * The style that the clip path or mask element inherits from.
   */
  parentStyle: ComputedStyle;
}

/** Clips artwork as `clip-path` says; without any area to show, nothing is left of it. */
export function* applyClip(
  source: SvgSource,
  value: string,
  ids: string[],
  { ctm, parentStyle }: Decorated,
): Steps<string[]> {
  const { art } = source;
  const element = source.referenced(value, 'clipPath');
  if (!element) return ids;
  const style = source.styleOf(element, parentStyle);
  const own = elementTransform(element, style, source);
  // The box units are multiplied on last, so they act on the points first: from the unit square to
  // the bounding box, then through the clip path's own transform, then through `ctm`.
  let matrix = own ? multiplyMatrix(ctm, own) : ctm;
  if (element.getAttribute('clipPathUnits') === 'objectBoundingBox') {
    const units = boxUnits(source, ctm, ids);
    if (!units) return ids;
    matrix = multiplyMatrix(matrix, units);
  }
  const pieces = yield* clipGeometry(source, element, matrix, style);
  if (!pieces.length) return [];
  if (style['clip-path'] && style['clip-path'] !== 'none') art.warn('Nested clipping paths were simplified.');
  return [art.clip(ids, outlinesOf(pieces), ruleOf(pieces))];
}

/** Turns a mask into a clipping path, as long as it shows things either wholly or not at all. */
export function* applyMask(
  source: SvgSource,
  value: string,
  ids: string[],
  { ctm, parentStyle }: Decorated,
): Steps<string[]> {
  const { art } = source;
  const element = source.referenced(value, 'mask');
  if (!element) return ids;
  let matrix = ctm;
  if (element.getAttribute('maskContentUnits') === 'objectBoundingBox') {
    const units = boxUnits(source, ctm, ids);
    // Artwork without bounds offers no box to scale the contents to, so it is left as it is.
    if (!units) return ids;
    matrix = multiplyMatrix(ctm, units);
  }
  const pieces = yield* clipGeometry(source, element, matrix, source.styleOf(element, parentStyle));
  const area = shownArea(pieces);
  if (!area) {
    art.warn('Masks with transparency were ignored.');
    return ids;
  }
  art.warn('Masks were converted to clipping paths.');
  return [art.clip(ids, area.subpaths, area.rule)];
}

/** What a mask shows, if that is white shapes, or a single one with black holes; null for any other mask. */
function shownArea(pieces: readonly ClipPiece[]): Pick<ClipPiece, 'subpaths' | 'rule'> | null {
  // Unpainted pieces are dropped before any index is taken, since `firstBlack` counts within this
  // list.
  const painted = pieces.flatMap(piece => {
    const tone = toneOf(piece);
    return tone === 'none' ? [] : [{ piece, tone }];
  });
  // Pieces are in painting order, and black hides only what was painted before it. White after the
  // first black would cover it again, so `isLast` demands that nothing but black follows.
  const firstBlack = painted.findIndex(({ tone }) => tone === 'black');
  const white = painted.flatMap(({ piece, tone }) => (tone === 'white' ? [piece] : []));
  const subpaths = outlinesOf(white);
  if (!subpaths.length || painted.some(({ tone }) => tone === 'other')) return null;
  if (firstBlack < 0) return { subpaths, rule: ruleOf(white) };

  const holes = outlinesOf(painted.slice(firstBlack).map(({ piece }) => piece));
  const isLast = painted.slice(firstBlack).every(({ tone }) => tone === 'black');
  const [outer] = subpaths;
  const boxes = holes.map(boxOf);
  // Overlapping holes would show their common part again: with the outer shape it is covered 3
  // times, which is odd.
  const areApart = boxes.every((box, i) => boxes.slice(i + 1).every(other => !commonRect(box, other)));
  // Where a hole reaches beyond the outer shape it is covered just once, so the even-odd rule
  // would show artwork that the mask hides.
  const areInside = boxes.every(box => containsRect(boxOf(outer), box));
  if (!isLast || subpaths.length > 1 || !areApart || !areInside) return null;
  // With a white square of 100 and a black one of 20 inside it, points in the small square are
  // covered twice and hidden, and the rest of the large one is covered once and shown.
  return { subpaths: [outer, ...holes], rule: 'evenodd' };
}

function toneOf({ style, isText }: ClipPiece): 'white' | 'black' | 'none' | 'other' {
  if (isText) return 'white';
  if (style.fill === 'none') return 'none';
  const color = resolveSvgColor(style.fill);
  if (!color) return 'other';
  const { r, g, b } = hexToRgb(color.hex);
  // The weights add up to 1, so the result runs from 0 to 1. White gives 1, `#808080` about 0.5
  // and pure red 0.2126; the last two are neither black nor white, which makes `shownArea` give
  // up.
  const luminance = (0.2126 * r + 0.7152 * g + 0.0722 * b) / 255;
  const alpha = color.alpha * parseOpacity(style['fill-opacity']) * parseOpacity(style.opacity);
  if (luminance <= 0.1 || alpha <= 0.01) return 'black';
  // Small deviations are tolerated: an opaque `#f2f2f2` has a luminance of about 0.95 and passes
  // as white, but white at half opacity is `other`.
  return alpha >= 0.99 && luminance >= 0.9 ? 'white' : 'other';
}

function outlinesOf(pieces: readonly ClipPiece[]): Subpath[] {
  return pieces.flatMap(piece => piece.subpaths);
}

function ruleOf(pieces: readonly ClipPiece[]): ClipPiece['rule'] {
  return pieces.some(({ rule }) => rule === 'evenodd') ? 'evenodd' : 'nonzero';
}

function boxOf({ anchors }: Subpath): Rect {
  return subpathBounds(anchors, true)!;
}
