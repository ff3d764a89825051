import { multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect } from '../../../core/geometry/types';
import { svgLength } from '../../../engines/svg/lengths';
import { viewBoxTransform } from '../../../engines/svg/view-box';
import { type ComputedStyle, isCutOff } from './computed-style';
import { chainTransform, styleWhereDefined } from './defined-style';
import { chainAttribute, type Steps, type SvgSource, viewBoxOf, type WalkContext } from './svg-source';

const MAX_CHAIN = 8;

/** A pattern tile in the user space of the painted shape. */
export interface PatternTile extends Rect {
  /** The transform of the tile grid. */
  matrix: Matrix;
  /** The element that holds the artwork. */
  content: Element;
  /** From the space of the artwork to that of the tile, whose corner is the origin. */
  inner: Matrix;
  style: ComputedStyle;
  viewport: { width: number; height: number };
}

/** Returns a pattern, followed by those that it refers to. */
export function patternChain(source: SvgSource, pattern: Element): Element[] {
  return source.chain(pattern, MAX_CHAIN, 'pattern');
}

/** Returns the tile for a shape with the bounding box `bbox`; null if the pattern shows nothing. */
export function patternTile(
  source: SvgSource,
  pattern: Element,
  context: WalkContext,
  bbox: Rect | null,
): PatternTile | null {
  const chain = patternChain(source, pattern);
  const content = chain.find(element => element.firstElementChild);
  if (!bbox || !content || context.useStack.has(content)) return null;
  const isInBox = chainAttribute(chain, 'patternUnits') !== 'userSpaceOnUse';
  const read = (name: string, ref: number) => {
    const fontSize = context.style['font-size'];
    const text = chainAttribute(chain, name);
    return isInBox ? svgLength(text, { ref: 1, fontSize }) * ref : svgLength(text, { ref, fontSize });
  };
  const [width, height] = isInBox ? [bbox.w, bbox.h] : [context.width, context.height];
  const [left, top] = isInBox ? [bbox.x, bbox.y] : [0, 0];
  const [x, y] = [left + read('x', width), top + read('y', height)];
  const [w, h] = [read('width', width), read('height', height)];
  const matrix = chainTransform(source, chain, context, 'patternTransform');
  const [a, b, c, d] = matrix;
  if (!(w > 0 && h > 0) || !(a * d - b * c)) return null;

  const viewBox = viewBoxOf(chainAttribute(chain, 'viewBox'));
  const aspect = chainAttribute(chain, 'preserveAspectRatio') ?? undefined;
  const fillsBox = chainAttribute(chain, 'patternContentUnits') === 'objectBoundingBox';
  return {
    x,
    y,
    w,
    h,
    matrix,
    content,
    inner: viewBox
      ? viewBoxTransform(viewBox, 0, 0, w, h, aspect)
      : [fillsBox ? bbox.w : 1, 0, 0, fillsBox ? bbox.h : 1, 0, 0],
    style: styleWhereDefined(source, content),
    viewport: { width: viewBox?.[2] ?? w, height: viewBox?.[3] ?? h },
  };
}

/**
 * Converts the artwork of one tile, clipped to its edges. `place` is the transform from its corner to the
 * document.
 */
export function* tileArtwork(
  source: SvgSource,
  tile: PatternTile,
  context: WalkContext,
  place: Matrix,
): Steps<string[]> {
  const { content, inner, style, viewport, w, h } = tile;
  const useStack = new Set(context.useStack).add(content);
  const ctm = multiplyMatrix(place, inner);
  const made = yield* source.walk.convertChildren(source, content, {
    ...context,
    ...viewport,
    style,
    useStack,
    ctm,
  });
  if (!made.length || !isCutOff(style)) return made;
  // Measure with strokes: lines of a hatching often lie on the edge, which clips them in half.
  return source.art.clipToBox(made, { x: 0, y: 0, w, h }, place, source.art.paintedBounds(made));
}

/** Returns the matrix from the corner of the first tile to the document. */
export function tilePlace({ ctm }: WalkContext, { matrix, x, y }: PatternTile): Matrix {
  return multiplyMatrix(multiplyMatrix(ctm, matrix), translateMatrix(x, y));
}
