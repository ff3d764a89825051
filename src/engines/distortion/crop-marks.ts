import type { StyleFields } from '../../core/document/node';
import type { PaintedSubpath } from '../../core/document/styled-outlines';
import { makeAnchor } from '../../core/geometry/curves';
import type { Rect } from '../../core/geometry/types';

/** The style of crop marks. */
const CROP_MARK_STYLE = Object.freeze<Partial<StyleFields>>({
  fill: null,
  stroke: { type: 'solid', color: '#000000' },
  strokeWidth: 0.3,
  strokeAlign: 'center',
  strokeCap: 'butt',
  dash: [],
  arrowStart: null,
  arrowEnd: null,
});

/** Adds two crop marks at each corner of the bounding box. */
export function cropMarkPaths(
  subpaths: PaintedSubpath[],
  { gap, length }: { gap: number; length: number },
  { x, y, w, h }: Rect,
): PaintedSubpath[] {
  const line = (x0: number, y0: number, x1: number, y1: number): PaintedSubpath => ({
    anchors: [makeAnchor(x0, y0), makeAnchor(x1, y1)],
    closed: false,
    paint: CROP_MARK_STYLE,
  });
  const [right, bottom, far] = [x + w, y + h, gap + length];
  return [
    ...subpaths,
    line(x - far, y, x - gap, y),
    line(x, y - far, x, y - gap),
    line(right + gap, y, right + far, y),
    line(right, y - far, right, y - gap),
    line(right + gap, bottom, right + far, bottom),
    line(right, bottom + gap, right, bottom + far),
    line(x - far, bottom, x - gap, bottom),
    line(x, bottom + gap, x, bottom + far),
  ];
}
