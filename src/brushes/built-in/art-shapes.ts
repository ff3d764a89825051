/*
 * Builds outlines and wraps them as styled items for brush artwork. Straight shapes go through
 * polygon and curved ones through outline, and filled or stroked then turns one shape into one
 * item. The functions share no state, and the band with rough edges takes a seed so that its
 * random edges can be repeated.
 */
import { seededRandom } from '../../base/random';
import { makeAnchor } from '../../core/geometry/curves';
import { KAPPA } from '../../core/geometry/shapes';
import type { Anchor, Subpath } from '../../core/geometry/types';
import type { StyledItem } from '../../engines/brushes/brush';

/** Shapes for the built-in brushes, in points with y pointing down. */

export const BLACK = '#000000';

export function filled(shape: Subpath, color = BLACK, opacity?: number): StyledItem {
  const item: StyledItem = { subpaths: [shape], fill: { type: 'solid', color }, stroke: null };
  // The opacity key is left out when none is given, rather than being set to undefined.
  return opacity === undefined ? item : { ...item, opacity };
}

export function stroked(shape: Subpath, strokeWidth: number, color = BLACK): StyledItem {
  const stroke = { type: 'solid', color } as const;
  return { subpaths: [shape], fill: null, stroke, strokeWidth, strokeCap: 'round', strokeJoin: 'round' };
}

type Place = readonly [x: number, y: number];

export function polygon(...points: Place[]): Subpath {
  return { anchors: points.map(([x, y]) => makeAnchor(x, y)), closed: true };
}

export function openLine(...points: Place[]): Subpath {
  return { anchors: points.map(([x, y]) => makeAnchor(x, y)), closed: false };
}

/** Builds a closed outline. Each anchor has optional handles, and null stands for none. */
export function outline(...anchors: [point: Place, into?: Place | null, out?: Place | null][]): Subpath {
  return {
    anchors: anchors.map(([[x, y], into, out]): Anchor => {
      // A missing handle falls on the anchor itself, which makes a corner on that side.
      const [ix, iy] = into ?? [x, y];
      const [ox, oy] = out ?? [x, y];
      return { x, y, ix, iy, ox, oy };
    }),
    closed: true,
  };
}

export function rectangle(x0: number, y0: number, x1: number, y1: number): Subpath {
  return polygon([x0, y0], [x1, y0], [x1, y1], [x0, y1]);
}

export function ellipse(cx: number, cy: number, rx: number, ry = rx): Subpath {
  // Handles of about 0.55 times the radius bring four curves close to a true ellipse. For a radius
  // of 4 they are about 2.2 long.
  const [kx, ky] = [rx * KAPPA, ry * KAPPA];
  return outline(
    [
      [cx + rx, cy],
      [cx + rx, cy - ky],
      [cx + rx, cy + ky],
    ],
    [
      [cx, cy + ry],
      [cx + kx, cy + ry],
      [cx - kx, cy + ry],
    ],
    [
      [cx - rx, cy],
      [cx - rx, cy + ky],
      [cx - rx, cy - ky],
    ],
    [
      [cx, cy - ry],
      [cx - kx, cy - ry],
      [cx + kx, cy - ry],
    ],
  );
}

/**
 * Builds a blade shape with pointed ends. `peak` is the position of its thickest part, and `lift` moves its
 * middle down.
 */
export function lens(x0: number, x1: number, y: number, h: number, peak = 0.5, lift = 0): Subpath {
  // For lens(0, 240, 0, 6) the middle is at 120 and the handles at 54 and 186, with edges at -6
  // and 6. The end points have no handles, which keeps them sharp, and they stay in place when
  // lift moves the middle.
  const middle = x0 + (x1 - x0) * peak;
  const back = middle - 0.55 * (middle - x0);
  const ahead = middle + 0.55 * (x1 - middle);
  const [top, bottom] = [y - h + lift, y + h + lift];
  return outline(
    [[x0, y]],
    [
      [middle, top],
      [back, top],
      [ahead, top],
    ],
    [[x1, y]],
    [
      [middle, bottom],
      [ahead, bottom],
      [back, bottom],
    ],
  );
}

export function star(cx: number, cy: number, outer: number, inner: number, points = 5): Subpath {
  const corners = Array.from({ length: 2 * points }, (_, i): Place => {
    // Starts at the top and goes round in half steps, so even corners are tips and odd ones
    // notches. With 5 points the first notch is at -54°.
    const angle = (i * Math.PI) / points - Math.PI / 2;
    const radius = i % 2 ? inner : outer;
    return [cx + radius * Math.cos(angle), cy + radius * Math.sin(angle)];
  });
  return polygon(...corners);
}

/** Builds a band with frayed edges, like a dry brush stroke. */
export function roughBand(length: number, half: number, seed: number, roughness = 0.35, step = 3): Subpath {
  const random = seededRandom(seed);
  const upper: Place[] = [];
  const lower: Place[] = [];
  for (let x = 0; x <= length; x += step) {
    // Narrows the band within 12% of each end. For a length of 240 that is 28.8, so at x = 7.2 the
    // band has half its width, and at 0 both edges meet.
    const taper = Math.sqrt(Math.min(1, x / (0.12 * length), (length - x) / (0.12 * length)));
    // Upper and lower edge draw from the same random sequence in turn, so swapping these lines or
    // adding a call would change the look of existing brushes.
    upper.push([x, -half * taper * (1 - roughness * random())]);
    lower.push([x, half * taper * (1 - roughness * random())]);
  }
  // The lower edge is reversed so that the outline runs back to its start without crossing itself.
  return polygon(...upper, ...lower.reverse());
}
