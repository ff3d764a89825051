import type { GradientPaint, GradientStop, Paint, RadialPaint } from '../../../core/document/paint-types';
import { applyLinear, applyMatrix, identityMatrix, multiplyMatrix } from '../../../core/geometry/matrix';
import type { Matrix, Point, Rect } from '../../../core/geometry/types';
import { parseOpacity, svgLength } from '../primitives/lengths';
import { resolveSvgColor } from '../primitives/svg-color';
import { styleWhereDefined } from './defined-style';
import { solidPaint } from './solid-paint';
import { spreadGradient } from './spread-gradients';
import { chainAttribute, diagonalOf, elementTransform, type SvgSource, type WalkContext } from './svg-source';

const GRADIENTS = ['linearGradient', 'radialGradient'];
const MAX_CHAIN = 12;

/**
 * A gradient of the file as the program keeps it, in document points; null for one without stops, or without a box to
 * measure itself by, such as that of an upright line.
 */
export function readGradient(
  source: SvgSource,
  element: Element,
  { ctm, style }: WalkContext,
  bounds: () => Rect | null,
  opacity: number,
): Paint | null {
  const chain = source.chain(element, MAX_CHAIN, ...GRADIENTS);
  const stops = readStops(source, chain, opacity);
  if (!stops.length) return null;
  const last = stops[stops.length - 1];
  const plain = () => solidPaint(last.color, last.opacity);
  if (stops.length === 1) return plain();

  const bbox = bounds();
  const isInBox = chainAttribute(chain, 'gradientUnits') !== 'userSpaceOnUse';
  if (isInBox && !bbox) return plain();
  if (isInBox && !(bbox!.w > 0 && bbox!.h > 0)) return null;
  const space = isInBox ? multiplyMatrix(ctm, [bbox!.w, 0, 0, bbox!.h, bbox!.x, bbox!.y]) : ctm;
  const viewport = isInBox ? { width: 1, height: 1 } : source;
  const turned = chain.map(each =>
    elementTransform(each, styleWhereDefined(source, each), viewport, 'gradientTransform'),
  );
  const matrix = multiplyMatrix(space, turned.find(Boolean) ?? identityMatrix());

  /** Those of the other kind have no coordinates to share. */
  const alike = chain.filter(({ localName }) => localName === element.localName);
  /** A coordinate, by default a share of the box or of the outermost viewport. */
  const read = (name: string, missing: number, ref: number) => {
    const fallback = isInBox ? missing : missing * ref;
    const text = chainAttribute(alike, name);
    if (!text) return fallback;
    return svgLength(text, { ref: isInBox ? 1 : ref, fontSize: style['font-size'], fallback });
  };
  const { width, height } = source;
  const gradient =
    element.localName === 'linearGradient'
      ? linearGradient(
          matrix,
          { x: read('x1', 0, width), y: read('y1', 0, height) },
          { x: read('x2', 1, width), y: read('y2', 0, height) },
          stops,
        )
      : radialGradient(matrix, stops, (name, missing) =>
          read(name, missing, name.endsWith('x') ? width : name.endsWith('y') ? height : diagonalOf(source)),
        );
  if (!gradient) return plain();
  return spreadGradient(source, gradient, chainAttribute(chain, 'spreadMethod'), bbox, ctm);
}

function readStops(source: SvgSource, chain: readonly Element[], opacity: number): GradientStop[] {
  const isStop = (child: Element) => child.localName === 'stop';
  const owner = chain.find(element => [...element.children].some(isStop));
  if (!owner) return [];
  const ownStyle = styleWhereDefined(source, owner);
  let least = 0;
  return [...owner.children].filter(isStop).map(element => {
    const style = source.styleOf(element, ownStyle);
    least = Math.max(least, parseOpacity(element.getAttribute('offset'), 0));
    const written = style['stop-color'] || 'black';
    const name = written.toLowerCase() === 'currentcolor' ? style.color : written;
    const { hex, alpha } = resolveSvgColor(name) ?? { hex: '#000000', alpha: 1 };
    return {
      offset: round(least, 4),
      color: hex,
      opacity: round(parseOpacity(style['stop-opacity']) * alpha * opacity, 3),
    };
  });
}

/** Null where the gradient has no direction. */
function linearGradient(matrix: Matrix, from: Point, to: Point, stops: GradientStop[]): GradientPaint | null {
  const [a, b, c, d] = matrix;
  const determinant = a * d - b * c;
  const [dx, dy] = [to.x - from.x, to.y - from.y];
  // The lines of one colour stay where the matrix puts them; the gradient runs at right angles to these.
  const [nx, ny] = [(d * dx - b * dy) / determinant, (a * dy - c * dx) / determinant];
  const stretch = (dx * dx + dy * dy) / (nx * nx + ny * ny);
  if (!Number.isFinite(stretch)) return null;
  const { x: x1, y: y1 } = applyMatrix(matrix, from.x, from.y);
  const [x2, y2] = [x1 + nx * stretch, y1 + ny * stretch];
  return { type: 'linear', stops, angle: angleOf(x2 - x1, y2 - y1), x1, y1, x2, y2 };
}

/** Null where the circle has no size. */
function radialGradient(
  matrix: Matrix,
  stops: GradientStop[],
  read: (name: string, missing: number) => number,
): RadialPaint | null {
  const [cx, cy, r] = [read('cx', 0.5), read('cy', 0.5), read('r', 0.5)];
  const { longest, shortest, axis } = ellipseAxes(matrix);
  const radius = r * longest;
  if (!(radius > 0 && radius < Infinity)) return null;
  const { x: x1, y: y1 } = applyMatrix(matrix, cx, cy);
  const [vx, vy] = [axis.x * radius, axis.y * radius];
  const aspect = shortest / longest;
  const paint: RadialPaint = {
    ...{ type: 'radial', stops, angle: angleOf(vx, vy), x1, y1, x2: x1 + vx, y2: y1 + vy },
    ...(Math.abs(aspect - 1) > 1e-4 && { aspect: round(aspect, 5) }),
  };

  const [fx, fy, fr] = [read('fx', Number.NaN), read('fy', Number.NaN), read('fr', 0)];
  const away = applyLinear(matrix, (Number.isNaN(fx) ? cx : fx) - cx, (Number.isNaN(fy) ? cy : fy) - cy);
  const length = vx * vx + vy * vy;
  let [u, v] = [(away.x * vx + away.y * vy) / length, (away.y * vx - away.x * vy) / length / aspect];
  const distance = Math.hypot(u, v);
  if (distance > 1e-9 && Number.isFinite(distance)) {
    if (distance > 0.99) [u, v] = [(u * 0.99) / distance, (v * 0.99) / distance];
    paint.focal = [round(u, 5), round(v, 5)];
  }
  if (fr > 0) paint.focalRadius = round(Math.min(1, fr / r), 5);
  return paint;
}

/** The half axes of the ellipse that a matrix makes of a circle of radius 1, and the direction of the longer one. */
function ellipseAxes([a, b, c, d]: Matrix): { longest: number; shortest: number; axis: Point } {
  const [xx, xy, yy] = [a * a + c * c, a * b + c * d, b * b + d * d];
  const middle = (xx + yy) / 2;
  const spread = Math.hypot((xx - yy) / 2, xy);
  const major = middle + spread;
  const candidates = [
    [xy, major - xx],
    [major - yy, xy],
  ];
  const [x, y] = candidates.find(([u, v]) => Math.hypot(u, v) > 1e-12) ?? [1, 0];
  const size = Math.hypot(x, y);
  return {
    longest: Math.sqrt(major),
    shortest: Math.sqrt(Math.max(0, middle - spread)),
    axis: { x: x / size, y: y / size },
  };
}

function angleOf(dx: number, dy: number): number {
  return round((-Math.atan2(dy, dx) * 180) / Math.PI, 3) + 0;
}

function round(value: number, decimals: number): number {
  const scale = 10 ** decimals;
  return Math.round(value * scale) / scale;
}
