import { UserError } from '../../../../base/user-error';
import { subpathsBounds } from '../../../../core/geometry/curves';
import type { Subpath } from '../../../../core/geometry/types';
import { GeomOp } from '../../../../engines/geometry/geometry-codec';
import { runGeometry } from '../../../../engines/geometry/run-geometry';
import { sizeOf, strokedArea } from '../areas';
import type { DxfExportItem, ShapeItem } from '../collect-items';
import { isShownWide } from '../wide-lines';
import { neighboursOf } from './near-parts';
import { lineOf } from './painted-parts';

/** Among more pairs of lines that lie so near each other, some cross. */
const MOST_PAIRS = 20_000;

/** In square points: smaller spots are hardly seen. */
const SPOT = 1;

/**
 * Whether half-transparent wide lines cross that a page paints as one, like those around the letters of a word: as lines, each is
 * transparent by itself.
 */
export async function wideLinesCross(items: readonly DxfExportItem[]): Promise<boolean> {
  const paintedAsOne = new Map<object, ShapeItem[]>();
  for (const item of items) {
    if (item.kind !== 'shape' || !item.stroke || item.stroke.opacity === 1 || !isShownWide(item, false))
      continue;
    const whole = item.within.find(({ opacity }) => opacity < 1) ?? item;
    const others = paintedAsOne.get(whole);
    if (others) others.push(item);
    else paintedAsOne.set(whole, [item]);
  }
  for (const together of paintedAsOne.values()) if (await doCross(together)) return true;
  return false;
}

async function doCross(items: readonly ShapeItem[]): Promise<boolean> {
  const lines = items.flatMap(item =>
    lineOf(item).map(line => ({ line, strokeWidth: item.strokeWidth, box: boxOf(line, item.strokeWidth) })),
  );
  try {
    const neighbours = neighboursOf(lines, MOST_PAIRS);
    const near = lines.filter((_, i) => neighbours[i].above.length || neighbours[i].below.length);
    if (!near.length) return false;
    const areas = near.map(async ({ line, strokeWidth }) => {
      return { subpaths: await strokedArea({ strokeWidth }, [line]), filled: true };
    });
    const faces = await runGeometry(GeomOp.DIVIDE, await Promise.all(areas), [], { tol: 0.01 });
    return faces.some(({ cover, subpaths }) => cover.length > 1 && sizeOf(subpaths) > SPOT);
  } catch (error) {
    if (!(error instanceof UserError)) throw error;
    return true;
  }
}

function boxOf(line: Subpath, width: number) {
  const box = subpathsBounds([line]);
  return box && { x: box.x - width / 2, y: box.y - width / 2, w: box.w + width, h: box.h + width };
}
