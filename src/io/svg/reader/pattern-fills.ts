import { applyMatrix, invertMatrix, multiplyMatrix, translateMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Rect, Subpath } from '../../../core/geometry/types';
import { parseOpacity, svgLength } from '../primitives/lengths';
import { resolveSvgColor } from '../primitives/svg-color';
import { parseTransformList } from '../primitives/transform-list';
import { viewBoxTransform } from '../primitives/view-box';
import { type ComputedStyle, fillRuleOf, isCutOff } from './computed-style';
import { styleWhereDefined } from './defined-style';
import { chainAttribute, type Steps, type SvgSource, viewBoxOf, type WalkContext } from './svg-source';

const MAX_CHAIN = 8;
const MAX_TILES = 2500;

/** One tile of a pattern, in the user space of the shape, and the matrix that lays the tiles out. */
interface Tiling extends Rect {
  matrix: Matrix;
  columns: [from: number, to: number];
  rows: [from: number, to: number];
}

/** The pattern that shapes of a style are filled with, if any. */
export function patternOf(source: SvgSource, { fill }: ComputedStyle): Element | null {
  return /^url\(/i.test(fill) ? source.referenced(fill, 'pattern') : null;
}

/**
 * The artwork of a pattern, repeated over a shape and clipped to its outline, as the id of one group. Null where it
 * can't be laid out.
 */
export function* patternFill(
  source: SvgSource,
  pattern: Element,
  context: WalkContext,
  bounds: () => Rect | null,
  outline: readonly Subpath[],
): Steps<string | null> {
  const { art } = source;
  const { style, ctm } = context;
  const bbox = bounds();
  if (!bbox) return null;
  const chain = source.chain(pattern, MAX_CHAIN, 'pattern');
  const content = chain.find(element => element.firstElementChild);
  const tiling = tilingOf(chain, bbox, context);
  if (!content || !tiling || context.uses.has(content)) return null;

  const { x, y, w, h, matrix } = tiling;
  const viewBox = viewBoxOf(chainAttribute(chain, 'viewBox'));
  const aspect = chainAttribute(chain, 'preserveAspectRatio') ?? undefined;
  const isInBox = chainAttribute(chain, 'patternContentUnits') === 'objectBoundingBox';
  const inner: Matrix = viewBox
    ? viewBoxTransform(viewBox, 0, 0, w, h, aspect)
    : [isInBox ? bbox.w : 1, 0, 0, isInBox ? bbox.h : 1, 0, 0];
  const around = multiplyMatrix(ctm, matrix);
  const tile = {
    ...context,
    style: styleWhereDefined(source, content),
    width: viewBox?.[2] ?? w,
    height: viewBox?.[3] ?? h,
    uses: new Set(context.uses).add(content),
  };
  const ids: string[] = [];
  for (let row = tiling.rows[0]; row < tiling.rows[1]; row++)
    for (let column = tiling.columns[0]; column < tiling.columns[1]; column++) {
      const place = multiplyMatrix(around, translateMatrix(x + column * w, y + row * h));
      const tileContext = { ...tile, ctm: multiplyMatrix(place, inner) };
      const made = yield* source.walk.convertChildren(source, content, tileContext);
      const shown =
        made.length && isCutOff(tile.style) ? art.clipToBox(made, { x: 0, y: 0, w, h }, place) : made;
      for (const id of shown) ids.push(id);
    }
  if (!ids.length) return null;
  const opacity = parseOpacity(style['fill-opacity']);
  const group = art.group(ids, opacity < 1 ? { opacity } : {});
  const area = outline.map(({ anchors }) => ({ anchors, closed: true }));
  return art.clip([group], area, fillRuleOf(style));
}

/** Where the tiles lie that a shape shows; null when there are none, or too many. */
function tilingOf(chain: readonly Element[], bbox: Rect, context: WalkContext): Tiling | null {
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
  const matrix = parseTransformList(chainAttribute(chain, 'patternTransform'));
  const [a, b, c, d] = matrix;
  if (!(w > 0 && h > 0) || !(a * d - b * c)) return null;

  const back = invertMatrix(matrix);
  const corners = [bbox.x, bbox.x + bbox.w].flatMap(px =>
    [bbox.y, bbox.y + bbox.h].map(py => applyMatrix(back, px, py)),
  );
  const range = (places: number[], from: number, size: number): [number, number] => [
    Math.floor((Math.min(...places) - from) / size),
    Math.ceil((Math.max(...places) - from) / size),
  ];
  const columns = range(
    corners.map(corner => corner.x),
    x,
    w,
  );
  const rows = range(
    corners.map(corner => corner.y),
    y,
    h,
  );
  const count = (columns[1] - columns[0]) * (rows[1] - rows[0]);
  return count <= MAX_TILES ? { x, y, w, h, matrix, columns, rows } : null;
}

/** The first colour that a pattern shows; null when it shows none. */
export function patternColor(source: SvgSource, pattern: Element): string | null {
  for (const element of source.chain(pattern, MAX_CHAIN, 'pattern'))
    for (const shape of element.querySelectorAll('rect, path, circle, ellipse, polygon')) {
      const { fill } = styleWhereDefined(source, shape, element);
      const color = resolveSvgColor(fill);
      if (color && color.alpha > 0) return color.hex;
    }
  return null;
}
