import { invertMatrix, multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../../core/geometry/types';
import type { ComputedStyle } from './computed-style';
import { convertText } from './convert-text';
import { placeOutlines, SHAPE_NAMES, shapeOutline } from './shape-outlines';
import { elementTransform, Lengths, type Steps, type SvgSource } from './svg-source';

/** Clip paths nested deeper than this are ignored. */
const MAX_DEPTH = 16;

/** One shape or text of a clip path. */
export interface ClipPiece {
  style: ComputedStyle;
  rule: 'nonzero' | 'evenodd';
  /** From the user space of the element to the document. */
  ctm: Matrix;
  /** Closed outlines in document points; empty for a text. */
  subpaths: Subpath[];
  /** The nodes of a text. */
  texts: string[];
}

/**
 * Reads the shapes of a clip path, including `use` references. Groups inside clip paths have no effect in
 * SVG.
 */
export function* clipGeometry(
  source: SvgSource,
  container: Element,
  ctm: Matrix,
  style: ComputedStyle,
): Steps<ClipPiece[]> {
  const pieces: ClipPiece[] = [];
  for (let child = container.firstElementChild; child; child = child.nextElementSibling) {
    for (const piece of yield* clipPieces(source, child, ctm, style, 0)) pieces.push(piece);
    yield;
  }
  return pieces;
}

function* clipPieces(
  source: SvgSource,
  element: Element,
  around: Matrix,
  parentStyle: ComputedStyle,
  depth: number,
): Steps<ClipPiece[]> {
  if (depth > MAX_DEPTH || !source.art.enter()) return [];
  const style = source.styleOf(element, parentStyle);
  if (style.display === 'none') return [];
  const own = elementTransform(element, style, source);
  const ctm = own ? multiplyMatrix(around, own) : around;
  const name = element.localName;
  if (style.visibility === 'hidden' || style.visibility === 'collapse') return [];
  const lengths = new Lengths(source, style);
  if (name === 'use') {
    const target = source.target(element);
    if (!target) return [];
    const place = translateMatrix(lengths.x(element.getAttribute('x')), lengths.y(element.getAttribute('y')));
    return yield* clipPieces(source, target, multiplyMatrix(ctm, place), style, depth + 1);
  }
  const piece = { style, ctm, rule: style['clip-rule'] === 'evenodd' ? 'evenodd' : 'nonzero' } as const;
  if (name === 'text') {
    const { width, height } = source;
    const context = { ctm, style, width, height, depth, useStack: new Set<Element>() };
    const texts = yield* convertText(source, element, context);
    return texts.length ? [{ ...piece, subpaths: [], texts }] : [];
  }
  if (name === 'line' || !(SHAPE_NAMES as readonly string[]).includes(name)) return [];
  const outline = shapeOutline(element, lengths);
  if (!outline) return [];
  const subpaths = placeOutlines(outline.subpaths, ctm);
  for (const subpath of subpaths) subpath.closed = true;
  return [{ ...piece, subpaths, texts: [] }];
}

/**
 * Returns the matrix from the unit square to the bounding box of some artwork, for `objectBoundingBox` units;
 * null if it is empty.
 */
export function obbTransform({ art }: SvgSource, ctm: Matrix, ids: readonly string[]): Matrix | null {
  const bounds = art.boundsIn(invertMatrix(ctm), ids);
  return bounds && [bounds.w, 0, 0, bounds.h, bounds.x, bounds.y];
}
