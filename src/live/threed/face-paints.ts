/*
 * Turns the lighting at the corners of a face into paints, in two ways. One fits a single linear
 * gradient to the corner colors and returns null where none can be fitted. The other cuts the face
 * into polygons of one solid color each, first by the diffuse term and then each piece again by
 * the highlight. Corners carry both terms through the cuts, so the second cut can use points that
 * the first one created.
 */
import type { LinearPaint, SolidPaint } from '../../core/document/paint-types';
import {
  type Color3,
  combineLighting,
  inSteps,
  type Light,
  type LightingTerms,
  type Material,
  rgb01ToHex,
} from './lighting';
import type { Point2, Ring } from './rings';

export function solidPaint(color: Color3): SolidPaint {
  return { type: 'solid', color: rgb01ToHex(color) };
}

/** Smaller differences in brightness aren't visible as a gradient. */
const LEAST_DIFFERENCE = 0.008;

/**
 * Returns a linear gradient that approximates the colors at the corners of a face, or null if they are nearly
 * the same.
 */
export function fitFaceGradient(points: Ring, colors: readonly Color3[]): LinearPaint | null {
  const brightness = colors.map(([r, g, b]) => 0.2126 * r + 0.7152 * g + 0.0722 * b);
  if (Math.max(...brightness) - Math.min(...brightness) < LEAST_DIFFERENCE) return null;
  // Centering on the means removes the constant term from the fit, which leaves two unknowns, the
  // slopes in x and y.
  const [mx, my, mean] = [points.map(([x]) => x), points.map(([, y]) => y), brightness].map(
    values => values.reduce((sum, value) => sum + value, 0) / values.length,
  );
  let [xx, xy, yy, xb, yb] = [0, 0, 0, 0, 0];
  points.forEach(([px, py], i) => {
    const [x, y, b] = [px - mx, py - my, brightness[i] - mean];
    xx += x * x;
    xy += x * y;
    yy += y * y;
    xb += x * b;
    yb += y * b;
  });
  // Zero when all corners lie on one line, where the slope across that line is undefined.
  const determinant = xx * yy - xy * xy;
  if (Math.abs(determinant) < 1e-12) return null;
  // Least-squares slopes of the plane through the corner brightnesses. They point to where the
  // face gets brighter.
  const [gx, gy] = [(yy * xb - xy * yb) / determinant, (xx * yb - xy * xb) / determinant];
  const steepness = Math.hypot(gx, gy);
  if (steepness < 1e-9) return null;
  const [ux, uy] = [gx / steepness, gy / steepness];
  const places = points.map(([x, y], i) => ({
    at: (x - mx) * ux + (y - my) * uy,
    color: rgb01ToHex(colors[i]),
  }));
  places.sort((a, b) => a.at - b.at);
  const [from, to] = [places[0].at, places.at(-1)!.at];
  if (to - from < 1e-6) return null;
  const stops: LinearPaint['stops'] = [];
  for (const { at, color } of places) {
    const offset = (at - from) / (to - from);
    // Corners at nearly the same offset share one stop, which has the color of the first in sorted
    // order.
    if (!stops.length || offset - stops.at(-1)!.offset > 1e-4) stops.push({ offset, color, opacity: 1 });
  }
  if (stops.length < 2 || stops.every(({ color }) => color === stops[0].color)) return null;
  const [x1, y1, x2, y2] = [mx + ux * from, my + uy * from, mx + ux * to, my + uy * to];
  return { type: 'linear', stops, angle: 0, x1, y1, x2, y2 };
}

/** A corner on the page with its lighting terms. */
type LitPoint = readonly [x: number, y: number, diffuse: number, highlight: number];

/** Cuts a face into bands of a single tone each. */
export function bandPieces(
  points: Ring,
  terms: readonly LightingTerms[],
  steps: number,
  base: Color3,
  material: Material,
  light: Light,
): { ring: Ring; paint: SolidPaint }[] {
  const lit = points.map(([x, y], i): LitPoint => [x, y, terms[i].diffuse, terms[i].highlight]);
  // This term is averaged over the corners, so it never causes a cut.
  const around = inSteps(terms.reduce((sum, each) => sum + each.around, 0) / terms.length, steps);
  return bandsOf(lit, 2, steps).flatMap(byDiffuse =>
    bandsOf(byDiffuse.points, 3, steps).map(piece => {
      const toned = { diffuse: byDiffuse.level, highlight: piece.level, around };
      return {
        ring: piece.points.map(([x, y]): Point2 => [x, y]),
        paint: solidPaint(combineLighting(base, toned, material, light)),
      };
    }),
  );
}

/**
 * Splits at the midpoints between levels. With 5 steps, values from 0.1 to 0.6 give low 0 and high
 * 2, so the cuts are at 0.125 and 0.375 and the levels are 0, 0.25 and 0.5. `steps` must be at
 * least 2, as `steps - 1` is a divisor.
 */
function bandsOf(points: readonly LitPoint[], value: 2 | 3, steps: number) {
  const values = points.map(point => point[value]);
  const [low, high] = [Math.min(...values), Math.max(...values)].map(each => Math.round(each * (steps - 1)));
  if (low === high) return [{ points, level: low / (steps - 1) }];
  return Array.from({ length: high - low + 1 }, (_, i) => low + i).flatMap(k => {
    const [from, to] = [(k - 0.5) / (steps - 1), (k + 0.5) / (steps - 1)];
    // No corner lies beyond the outer limits of the lowest and highest bands, so those sides need
    // no cut.
    const above = k === low ? points : clipAbove(points, value, from, 1);
    const band = k === high ? above : clipAbove(above, value, to, -1);
    return band.length > 2 ? [{ points: band, level: k / (steps - 1) }] : [];
  });
}

/** Returns the part of a polygon where a value is above the limit, or below it if `sign` is -1. */
function clipAbove(points: readonly LitPoint[], value: 2 | 3, limit: number, sign: 1 | -1): LitPoint[] {
  return points.flatMap((point, i) => {
    const next = points[(i + 1) % points.length];
    const [from, to] = [sign * (point[value] - limit), sign * (next[value] - limit)];
    const kept = from >= 0 ? [point] : [];
    // A corner exactly on the limit gives 0 here. It is kept itself, so a crossing point would
    // duplicate it.
    if (from * to >= 0) return kept;
    // Share of the edge before the crossing: 0.2 above and 0.3 below give 0.4.
    const t = from / (from - to);
    const mix = (k: 0 | 1 | 2 | 3) => point[k] + (next[k] - point[k]) * t;
    return [...kept, [mix(0), mix(1), mix(2), mix(3)] as const];
  });
}
