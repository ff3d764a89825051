import { roundTo } from '../../../base/numbers';
import type { GradientStop, Paint } from '../../../core/document/paint-types';
import { multiplyMatrix } from '../../../core/geometry/matrix';
import type { Rect } from '../../../core/geometry/types';
import {
  type GradientCircles,
  linearGradient,
  radialGradient,
} from '../../../engines/paint/placed-gradients';
import { parseOpacity, svgLength } from '../../../engines/svg/lengths';
import { resolveSvgColor } from '../../../engines/svg/svg-color';
import { chainTransform, styleWhereDefined } from './defined-style';
import { solidPaint } from './solid-paint';
import { spreadGradient } from './spread-gradients';
import { chainAttribute, diagonalOf, type SvgSource, type WalkContext } from './svg-source';

const GRADIENTS = ['linearGradient', 'radialGradient'];
const MAX_CHAIN = 12;

/**
 * Converts a gradient of the file, in document points. Returns null if it has no stops, or if it needs a
 * bounding box that has no area, such as that of a vertical line.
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
  const matrix = multiplyMatrix(space, chainTransform(source, chain, viewport, 'gradientTransform'));

  /** Gradients of the other type only share their stops, not their coordinates. */
  const alike = chain.filter(({ localName }) => localName === element.localName);
  /** Reads a coordinate. `missing` is its default as a share of the box or the outermost viewport. */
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
      : radialGradient(matrix, readCircles(read, width, height, diagonalOf(source)), stops);
  if (!gradient) return plain();
  return spreadGradient(source, gradient, chainAttribute(chain, 'spreadMethod'), bbox, ctm);
}

function readCircles(
  read: (name: string, missing: number, ref: number) => number,
  width: number,
  height: number,
  diagonal: number,
): GradientCircles {
  const [x, y, r] = [read('cx', 0.5, width), read('cy', 0.5, height), read('r', 0.5, diagonal)];
  const [fx, fy] = [read('fx', Number.NaN, width), read('fy', Number.NaN, height)];
  const focus = { x: Number.isNaN(fx) ? x : fx, y: Number.isNaN(fy) ? y : fy, r: read('fr', 0, diagonal) };
  return { x, y, r, focus };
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
      offset: roundTo(least, 4),
      color: hex,
      opacity: roundTo(parseOpacity(style['stop-opacity']) * alpha * opacity, 3),
    };
  });
}
