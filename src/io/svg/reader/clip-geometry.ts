import { transformRectBounds } from '../../../core/bounds/rects';
import { transformAnchors } from '../../../core/geometry/curves';
import { invertMatrix, multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Subpath } from '../../../core/geometry/types';
import type { ComputedStyle } from './computed-style';
import { convertText } from './convert-text';
import { boxOutline } from './imported-artwork';
import { SHAPE_NAMES, shapeOutline } from './shape-outlines';
import { elementTransform, Lengths, type Steps, type SvgSource } from './svg-source';

/** Groups and references in clip paths that stand deeper in each other are left out. */
const MAX_DEPTH = 16;

/** One shape of a clip path or mask, in document points. */
export interface ClipPiece {
  /** All closed. */
  subpaths: Subpath[];
  rule: 'nonzero' | 'evenodd';
  style: ComputedStyle;
  /** Text stands in with its box. */
  isText?: boolean;
}

/** The shapes below a clip path or mask, whatever groups and references they stand in. */
export function* clipGeometry(
  source: SvgSource,
  container: Element,
  ctm: Matrix,
  style: ComputedStyle,
  depth = 0,
): Steps<ClipPiece[]> {
  const pieces: ClipPiece[] = [];
  for (let child = container.firstElementChild; child; child = child.nextElementSibling) {
    for (const piece of yield* clipPieces(source, child, ctm, style, depth)) pieces.push(piece);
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
  if (name === 'g') return yield* clipGeometry(source, element, ctm, style, depth + 1);
  if (style.visibility === 'hidden' || style.visibility === 'collapse') return [];
  const lengths = new Lengths(source, style);
  if (name === 'use') {
    const target = source.target(element);
    if (!target) return [];
    const place = translateMatrix(lengths.x(element.getAttribute('x')), lengths.y(element.getAttribute('y')));
    return yield* clipPieces(source, target, multiplyMatrix(ctm, place), style, depth + 1);
  }
  if (name === 'text') return yield* textBoxes(source, element, ctm, style);
  if (name === 'line' || !(SHAPE_NAMES as readonly string[]).includes(name)) return [];
  const outline = shapeOutline(element, lengths);
  if (!outline) return [];
  const subpaths = outline.subpaths.map(({ anchors }) => ({
    anchors: transformAnchors(anchors, ctm),
    closed: true,
  }));
  return [{ subpaths, rule: style['clip-rule'] === 'evenodd' ? 'evenodd' : 'nonzero', style }];
}

function* textBoxes(
  source: SvgSource,
  element: Element,
  ctm: Matrix,
  style: ComputedStyle,
): Steps<ClipPiece[]> {
  const { art, width, height } = source;
  const ids = yield* convertText(source, element, { ctm, style, width, height, uses: new Set() });
  art.warn('Text used as a clipping path was approximated by its bounding box.');
  return ids.flatMap(id => {
    const box = art.bounds([id]);
    return box ? [{ subpaths: [boxOutline(box)], rule: 'nonzero' as const, style, isText: true }] : [];
  });
}

/** The matrix from the unit square to the box of some artwork, for units of its bounding box; null for no artwork. */
export function boxUnits({ art }: SvgSource, ctm: Matrix, ids: readonly string[]): Matrix | null {
  const bounds = art.bounds(ids);
  if (!bounds) return null;
  const { x, y, w, h } = transformRectBounds(bounds, invertMatrix(ctm));
  return [w, 0, 0, h, x, y];
}
