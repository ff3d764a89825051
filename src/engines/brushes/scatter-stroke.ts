/*
 * Places copies of one artwork along every outline, each with its own size, spacing, offset and
 * rotation. All copies of an outline are first laid out as plain numbers, so that their anchors
 * can be claimed before any artwork is transformed. A single random sequence runs through all
 * outlines, so the copies on one outline influence those on the next.
 */
import { seededRandom } from '../../base/random';
import { transformAnchors } from '../../core/geometry/curves';
import type { Matrix } from '../../core/geometry/types';
import type { BrushArt, ScatterBrush } from './brush';
import { anchorCount, joinCopies, mapBrushArt } from './brush-art';
import { asBrushArt } from './brush-types';
import { evalRange, strokeInput } from './brush-values';
import { strokeKeyColor } from './colorize';
import type { GenerateStroke } from './generate-stroke';
import { arcLengthSpine, type Spine } from './spine';
import { strokeSpines, strokeWeight } from './stroke-attributes';

/** A copy of the artwork on a path. */
interface Copy {
  s: number;
  scale: number;
  /** Positive to the left of the path. */
  distance: number;
  /** In radians, clockwise on screen. */
  angle: number;
}

const MOST_COPIES = 4000;

/** Scatters copies of artwork along each outline. */
export const scatterBrushStroke: GenerateStroke<ScatterBrush> = (subpaths, attributes, brush, options) => {
  const art = asBrushArt(brush.art);
  if (!art) return [];
  const { x, y, w, h } = art.bounds;
  const [cx, cy] = [x + w / 2, y + h / 2];
  // Spacing and scatter are percentages of the longer side of the artwork. The minimum keeps steps
  // above zero for artwork without extent.
  const size = Math.max(w, h, 0.001);
  const weight = strokeWeight(attributes);
  const random = seededRandom(options.seed ?? 1);
  const inputAt = strokeInput(brush, options.pressure);
  const colors = { colorize: brush.colorize, strokeColor: strokeKeyColor(attributes.stroke) };

  const place = ({ length, closed }: Spine): Copy[] => {
    const copies: Copy[] = [];
    let s = 0;
    while (s <= length + 1e-6 && copies.length < MOST_COPIES) {
      // Always draws the same number of random values, so that changing one setting doesn't affect the
      // others.
      const [sizeInput, spacingInput, scatterInput, rotationInput] = Array.from({ length: 4 }, () =>
        inputAt(s / length, random()),
      );
      const scale = Math.max(0.01, evalRange(brush.size, sizeInput) / 100) * weight;
      const step = Math.max(0.02, evalRange(brush.spacing, spacingInput) / 100) * size * scale;
      const distance = (evalRange(brush.scatter, scatterInput) / 100) * size * scale;
      // Negated because positive rotations of the brush run counterclockwise, but the matrix turns
      // clockwise on screen: 90 becomes -π/2.
      const angle = (-evalRange(brush.rotation, rotationInput) * Math.PI) / 180;
      copies.push({ s, scale, distance, angle });
      // With steps of 30 on a closed length of 100, copies are placed at 0, 30 and 60. One at 90
      // would be only 10 away from the first, less than half a step.
      s += step;
      // Keeps the distance between the last and the first copy.
      if (closed && s > length - step / 2) break;
    }
    return copies;
  };

  return strokeSpines(subpaths).flatMap(({ spine }) => {
    const path = arcLengthSpine(spine);
    const copies = place(spine);
    options.claim?.(copies.length * anchorCount(art));
    const painted = copies.map(({ s, scale, distance, angle }) => {
      const { x: px, y: py, tx, ty } = path.at(s);
      const turned = angle + (brush.rotateRelative === 'path' ? Math.atan2(ty, tx) : 0);
      const [cos, sin] = [Math.cos(turned) * scale, Math.sin(turned) * scale];
      // For a path running to the right, a distance of 5 subtracts 5 from y, which is up on screen
      // and thus to the left of the path.
      const [ox, oy] = [px + ty * distance, py - tx * distance];
      // Rotates and scales around the center of the artwork, which ends up at the offset point.
      const matrix: Matrix = [cos, sin, -sin, cos, ox - cos * cx + sin * cy, oy - sin * cx - cos * cy];
      return mapBrushArt(art, anchors => transformAnchors(anchors, matrix), colors, scale);
    });
    return options.drawn && isOneShape(art) ? joinCopies(painted) : painted.flat();
  });
};

/** Whether overlapping copies look like a single shape. */
function isOneShape({ items }: BrushArt): boolean {
  // Strokes would show where copies overlap, and translucent fills would add up there. Joining the
  // copies would change both.
  const [{ fill, stroke, opacity = 1 }] = items;
  return (
    items.length === 1 && !stroke && opacity === 1 && fill?.type === 'solid' && (fill.opacity ?? 1) === 1
  );
}
