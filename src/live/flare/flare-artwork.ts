import { clamp } from '../../base/numbers';
import { seededRandom } from '../../base/random';
import { createPath } from '../../core/document/create-node';
import { newVirtualId } from '../../core/document/ids';
import type { NodePatch } from '../../core/document/node';
import type { ColorFields, GradientPaint, GradientStop } from '../../core/document/paint-types';
import { makeAnchor } from '../../core/geometry/curves';
import { applyMatrix, matrixScaleFactor } from '../../core/geometry/matrix';
import { ellipseAnchors } from '../../core/geometry/shapes';
import type { Anchor, Matrix, Point } from '../../core/geometry/types';
import type { GeneratedArtwork } from '../../core/live/live-kinds';
import { colorOfBlack } from '../../engines/paint/chosen-color';
import { mixInks } from '../../engines/paint/mix-inks';
import { type FlareNode, type FlareSettings, flarePaint, flareSettings } from './flare-record';

export interface FlareShape {
  role: 'halo' | 'ray' | 'center' | 'ring';
  anchors: Anchor[];
  closed: true;
  fill: GradientPaint;
}

/** Values shared by all parts of a flare. */
interface Look {
  middle: Point;
  /** Radius of the bright center. */
  radius: number;
  color: ColorFields;
  /** A slightly darker color, so that the parts are visible on white. */
  shade: ColorFields;
  random(): number;
}

/** The maximum number of rays and rings, as in the options dialog. Also limits imported files. */
const MOST = 50;

/**
 * Returns the shapes of a flare from back to front. The order of calls to `random` must not change, as it
 * determines how saved flares look.
 */
export function flareGeometry(flare: FlareNode): FlareShape[] {
  const { center, halo, rays, rings } = flareSettings(flare);
  const { type: _, ...color } = flarePaint(flare);
  const look: Look = {
    middle: { x: flare.cx, y: flare.cy },
    radius: Math.max(0.5, center.diameter / 2),
    color,
    shade: shadeOf(color),
    random: seededRandom(flare.seed >>> 0 || 1),
  };
  const haloRadius = look.radius * (1 + share(halo.growth, 3) * 4);
  return [
    haloShape(look, haloRadius, share(halo.fuzziness)),
    ...(rays.on ? rayShapes(look, 1.15 * haloRadius, rays) : []),
    centerShape(look, center),
    ...(rings.on ? ringShapes(look, { x: flare.ex ?? flare.cx, y: flare.ey ?? flare.cy }, rings) : []),
  ];
}

export function generateFlare(flare: FlareNode): GeneratedArtwork {
  const items = flareGeometry(flare).map(({ anchors, closed, fill }) =>
    createPath(
      anchors,
      closed,
      { fill, stroke: null, strokeWidth: 0 },
      { id: newVirtualId(flare.id), source: flare.id },
    ),
  );
  return { items };
}

/**
 * Transforms a flare. The matrix moves and scales it and rotates the line of rings, but the flare stays round
 * and its rays keep their directions.
 */
export function transformFlare(flare: FlareNode, matrix: Matrix): NodePatch {
  const { center, rings } = flareSettings(flare);
  const scale = matrixScaleFactor(matrix) || 1;
  const middle = applyMatrix(matrix, flare.cx, flare.cy);
  const end = applyMatrix(matrix, flare.ex, flare.ey);
  return {
    cx: middle.x,
    cy: middle.y,
    ex: end.x,
    ey: end.y,
    center: { ...center, diameter: center.diameter * scale },
    rings: { ...rings, path: rings.path * scale },
  } as NodePatch;
}

function haloShape({ middle, color, shade }: Look, radius: number, fuzziness: number): FlareShape {
  const inner = Math.max(0, 0.55 - 0.45 * fuzziness);
  const brightest = Math.min(0.97, inner + 0.12 + 0.25 * (1 - fuzziness));
  return disc('halo', middle, radius, [
    stop(0, color, 0),
    stop(inner, color, 0),
    stop(brightest, shade, 0.35 + 0.3 * (1 - fuzziness)),
    stop(1, shade, 0),
  ]);
}

function rayShapes(
  { middle: { x, y }, radius, shade, random }: Look,
  usualLength: number,
  { number, longest, fuzziness }: FlareSettings['rays'],
): FlareShape[] {
  const count = countOf(number);
  if (!count) return [];
  const reach = Math.max(1, share(longest, 10));
  const fuzz = share(fuzziness);
  const longestAt = Math.floor(random() * count);
  const step = (2 * Math.PI) / count;
  return Array.from({ length: count }, (_, k) => {
    const angle = k * step + (random() - 0.5) * step * 0.8;
    const length = usualLength * (k === longestAt ? reach : 0.35 + random() * Math.min(1.4, 0.45 * reach));
    const halfWidth = radius * (0.012 + 0.035 * fuzz) * (0.6 + random() * 0.8);
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    const tip = { x: x + cos * length, y: y + sin * length };
    return {
      role: 'ray',
      anchors: [
        makeAnchor(x - sin * halfWidth, y + cos * halfWidth),
        makeAnchor(tip.x, tip.y),
        makeAnchor(x + sin * halfWidth, y - cos * halfWidth),
      ],
      closed: true,
      fill: {
        type: 'linear',
        angle: 0,
        x1: x,
        y1: y,
        x2: tip.x,
        y2: tip.y,
        stops: [stop(0, shade, 0.85), stop(0.35 + 0.3 * (1 - fuzz), shade, 0.4), stop(1, shade, 0)],
      },
    };
  });
}

function centerShape({ middle, radius, color }: Look, center: FlareSettings['center']): FlareShape {
  const opacity = share(center.opacity);
  return disc('center', middle, radius, [
    stop(0, color, Math.min(1, opacity + 0.35)),
    stop(Math.max(0.05, 0.8 * share(center.brightness)), color, opacity),
    stop(1, color, 0),
  ]);
}

/** Creates rings from the center to slightly beyond the end point, with the largest at the back. */
function ringShapes(
  { middle, radius, shade, random }: Look,
  end: Point,
  { number, largest }: FlareSettings['rings'],
): FlareShape[] {
  const count = countOf(number);
  const largestRadius = radius * Math.max(0.01, share(largest, 2.5));
  const rings = Array.from({ length: count }, (_, i) => ({
    along: i === count - 1 ? 1 : 0.15 + 0.95 * random(),
    radius: Math.max(0.5, largestRadius * (i === 0 ? 1 : 0.12 + 0.88 * random())),
    isFilled: random() < 0.45,
  }));
  const filled = [stop(0, shade, 0.18), stop(0.85, shade, 0.22), stop(1, shade, 0)];
  const hollow = [stop(0, shade, 0), stop(0.72, shade, 0.04), stop(0.9, shade, 0.4), stop(1, shade, 0)];
  return rings
    .sort((a, b) => b.radius - a.radius)
    .map(ring => {
      const x = middle.x + (end.x - middle.x) * ring.along;
      const y = middle.y + (end.y - middle.y) * ring.along;
      return disc('ring', { x, y }, ring.radius, ring.isFilled ? filled : hollow);
    });
}

function disc(role: FlareShape['role'], { x, y }: Point, radius: number, stops: GradientStop[]): FlareShape {
  const [left, ...others] = ellipseAnchors(x - radius, y - radius, 2 * radius, 2 * radius);
  const x2 = x + Math.max(radius, 0.001);
  return {
    role,
    anchors: [...others, left],
    closed: true,
    fill: { type: 'radial', angle: 0, x1: x, y1: y, x2, y2: y, stops },
  };
}

const stop = (offset: number, color: ColorFields, opacity: number): GradientStop => ({
  ...color,
  offset,
  opacity,
});

/** Mixes a color with 25% gray. Returns swatch colors unchanged, as gray would add other inks. */
function shadeOf(color: ColorFields): ColorFields {
  if (color.swatchId) return color;
  return mixInks(color, color.cmyk ? colorOfBlack(50) : { color: '#808080' }, 0.25);
}

/** Converts a percentage to a fraction, limited to the range of the options. */
const share = (percent: number, most = 1): number => clamp(percent / 100, 0, most);

const countOf = (number: number): number => clamp(Math.round(number), 0, MOST);
