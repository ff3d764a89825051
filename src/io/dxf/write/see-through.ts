import { UserError } from '../../../base/user-error';
import { rectsIntersect } from '../../../core/bounds/rects';
import { type DxfExportItem, LEFT_OUT } from './collect-items';
import { polylineOf } from './flat-lines';
import { findArea, maskParts, mayBeHeap, type Part, partsOf, staysLine } from './painted-parts';
import { findSeenAreas, hidesAll, type SeenParts, seenLines, trimOpaque } from './seen-parts';

interface Parting {
  /** Whether areas are written as such: only these hide what they cover. */
  fills: boolean;
  warn(sentence: string): void;
}

const SHOWING_THROUGH =
  'Lines, letters and images of half-transparent artwork can let what they cover show through in the DXF file.';

/**
 * A page paints an object, a group or a layer as a whole, and fades it then. Drawings make each area and each line transparent by
 * itself: so that they look the same, what lies over each other in such a whole is parted into areas that don't.
 */
export async function partSeeThrough(
  items: readonly DxfExportItem[],
  parting: Parting,
): Promise<DxfExportItem[]> {
  const parted: DxfExportItem[] = [];
  for (let from = 0; from < items.length; ) {
    const whole = items[from].within.at(0);
    let to = from + 1;
    while (whole && to < items.length && items[to].within[0] === whole) to++;
    const own = items.slice(from, to);
    const isParted = whole || (parting.fills && partsOf(items[from], true).some(mayBeHeap));
    parted.push(...(isParted ? await partWhole(own, parting) : own));
    from = to;
  }
  return parted;
}

async function partWhole(
  items: readonly DxfExportItem[],
  { fills, warn }: Parting,
): Promise<readonly DxfExportItem[]> {
  const partsOfItems = items.map(item => partsOf(item, fills));
  const parts = partsOfItems.flat();
  const isMasked = parts.some(({ within }) => within.some(({ mask }) => mask));
  if (!isMasked && parts.every(({ alone }) => alone === 1)) return items;
  try {
    const masks = await maskParts(parts);
    if (fills) await Promise.all([...masks, ...parts].map(findArea));
    if (parts.some((part, i) => parts.slice(0, i).some(below => showsThrough(part, below))))
      warn(SHOWING_THROUGH);
    for (const [i, part] of parts.entries())
      if (staysLine(part) && !parts.slice(0, i).some(below => below.area && meet(part, below)))
        delete part.area;
    const isStacked = parts.findLastIndex(({ area }) => area) > 0;
    const hasHeaps = parts.some(({ isHeap }) => isHeap);
    if (!hasHeaps && !isMasked && !(isStacked && items[0].within.length)) return items;
    const seen: SeenParts = new Map();
    for (const [i, part] of parts.entries()) {
      const lines = staysLine(part) && seenLines(part, [...masks, ...parts.slice(i + 1)]);
      if (lines) seen.set(part, lines);
    }
    const areas = parts.filter(({ area }) => area);
    await trimOpaque(areas);
    await findSeenAreas([...masks, ...areas], seen);
    return items.flatMap((item, i) => seenItems(item, partsOfItems[i], seen));
  } catch (error) {
    if (!(error instanceof UserError)) throw error;
    // What is too intricate to be parted stays as it is.
    warn(isMasked ? LEFT_OUT : SHOWING_THROUGH);
    return items;
  }
}

/** Whether one of two parts isn't cut where the other covers it. */
function showsThrough(part: Part, below: Part): boolean {
  const isParted = part.paint ? below.area || below.paint || staysLine(part) : hidesAll(part) && below.area;
  return !isParted && meet(part, below);
}

const meet = (a: Part, b: Part): boolean => !!a.box && !!b.box && rectsIntersect(a.box, b.box);

/** An item as it is, or one for each piece that is seen of it. */
function seenItems(item: DxfExportItem, parts: readonly Part[], seen: SeenParts): DxfExportItem[] {
  const isExact = parts.some(({ paint, area }) => paint === 'stroke' && area);
  if (!isExact && !parts.some(part => seen.has(part))) return [item];
  return parts.flatMap((part): DxfExportItem[] => {
    const pieces = seen.get(part);
    if (item.kind === 'text') return [item];
    if (item.kind === 'image')
      return pieces!.map(({ opacity, area }) => {
        return { ...item, opacity, clip: area!.map(({ anchors }) => polylineOf(anchors, true)) };
      });
    if (!pieces) return [{ ...item, isExact, [part.paint === 'fill' ? 'stroke' : 'fill']: null }];
    const { color } = (part.paint === 'stroke' ? item.stroke : item.fill)!;
    return pieces.map(({ opacity, area, lines }) => {
      const ink = { color, opacity };
      if (area) return { ...item, subpaths: area, filled: undefined, fill: ink, stroke: null };
      return { ...item, isExact, subpaths: [], lines, dash: undefined, fill: null, stroke: ink };
    });
  });
}
