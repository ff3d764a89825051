import { isFiniteNumber } from '../../base/numbers';
import type { Anchor } from '../../core/geometry/types';
import { isFlag, isRecord, mended, type Raw } from './check-values';

export function checkPath(node: Raw): Raw | null {
  const anchors = soundAnchors(node.anchors);
  if (!anchors) return null;
  const sound = anchors === node.anchors ? node : { ...node, anchors };
  return mended(sound, [
    ['closed', isFlag, false],
    ['shape', isLiveShape, undefined],
  ]);
}

/** Whether a live shape is valid. If it isn't, the path keeps its anchors and becomes an ordinary one. */
function isLiveShape(value: unknown): boolean {
  if (!isRecord(value)) return false;
  const numbers = SHAPE_NUMBERS[value.kind as keyof typeof SHAPE_NUMBERS];
  if (!Array.isArray(numbers) || !numbers.every(key => isFiniteNumber(value[key]))) return false;
  return Number(value.sides ?? value.points ?? 0) <= MAX_CORNERS;
}

/** Far more than the tools create. */
const MAX_CORNERS = 1000;

const SHAPE_NUMBERS = {
  rect: ['cx', 'cy', 'w', 'h'],
  ellipse: ['cx', 'cy', 'w', 'h'],
  polygon: ['cx', 'cy', 'r', 'sides'],
  star: ['cx', 'cy', 'r1', 'r2', 'points'],
  line: ['x1', 'y1', 'x2', 'y2'],
};

/** Removes anchors without a valid position. Invalid handles move to their anchor. */
export function soundAnchors(value: unknown): Anchor[] | null {
  if (!Array.isArray(value)) return null;
  if (value.every(isSoundAnchor)) return value;
  return value.flatMap(anchor => {
    if (!isRecord(anchor) || !isFiniteNumber(anchor.x) || !isFiniteNumber(anchor.y)) return [];
    const { x, y } = anchor;
    const place = (handle: unknown, point: number) => (isFiniteNumber(handle) ? handle : point);
    const corner = isCorner(anchor.corner) ? { corner: anchor.corner } : {};
    const sound = { x, y, ix: place(anchor.ix, x), iy: place(anchor.iy, y) };
    return [{ ...sound, ox: place(anchor.ox, x), oy: place(anchor.oy, y), ...corner } as Anchor];
  });
}

function isSoundAnchor(anchor: unknown): anchor is Anchor {
  // JSON has no NaN or infinity, but 1e999 is parsed as infinity. The sum is finite only if all numbers are.
  if (typeof anchor !== 'object' || anchor === null) return false;
  const { x, y, ix, iy, ox, oy, corner } = anchor as Anchor;
  return (
    typeof x === 'number' &&
    typeof y === 'number' &&
    typeof ix === 'number' &&
    typeof iy === 'number' &&
    typeof ox === 'number' &&
    typeof oy === 'number' &&
    Number.isFinite(x + y + ix + iy + ox + oy) &&
    (corner === undefined || isCorner(corner))
  );
}

const isCorner = (value: unknown) => isRecord(value) && isFiniteNumber(value.r);
