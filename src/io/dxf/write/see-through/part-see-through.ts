import { UserError } from '../../../../base/user-error';
import { type DxfExportItem, LEFT_OUT } from '../collect-items';
import { polylineOf } from '../flat-lines';
import { neighboursOf } from './near-parts';
import { findArea, maskParts, mayBeHeap, type Part, partsOf, staysLine } from './painted-parts';
import { findSeenAreas, hidesAll, type SeenParts, seenLines, trimOpaque } from './seen-parts';

interface Parting {
  /** Whether areas are written as such: only these hide what they cover. */
  fills: boolean;
  warn(sentence: string): void;
}

const SHOWING_THROUGH =
  'Lines, letters and images of half-transparent artwork can let what they cover show through in the DXF file.';

const MOST_NEIGHBOURS = 5_000_000;
/** Among more parts than these, nobody sees what shows through thin lines. */
const MOST_WITH_LINES = 5000;

/**
 * A page paints an object, a group or a layer as a whole, and fades it then. Drawings make each area and each line transparent by
 * itself: so that they look the same, what lies over each other in such a whole is parted into areas that don't.
 */
export async function partSeeThrough(
  items: readonly DxfExportItem[],
  parting: Parting,
): Promise<DxfExportItem[]> {
  const parted: (readonly DxfExportItem[])[] = [];
  for (let from = 0; from < items.length; ) {
    const whole = items[from].within.at(0);
    let to = from + 1;
    while (whole && to < items.length && items[to].within[0] === whole) to++;
    const own = items.slice(from, to);
    const isParted = whole || (parting.fills && partsOf(items[from], true).some(mayBeHeap));
    parted.push(isParted ? await partWhole(own, parting) : own);
    from = to;
  }
  return parted.flat();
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
    const covering = parts.length > MOST_WITH_LINES ? parts.filter(part => !staysLine(part)) : parts;
    if (fills) await Promise.all([...masks, ...covering].map(findArea));
    const neighbours = neighboursOf(parts, MOST_NEIGHBOURS);
    if (parts.some((part, i) => neighbours[i].below.some(below => showsThrough(part, parts[below]))))
      warn(SHOWING_THROUGH);
    // Lines that cover nothing stay as they are.
    for (const [i, part] of parts.entries())
      if (staysLine(part) && !neighbours[i].below.some(below => parts[below].area)) delete part.area;
    const isStacked = parts.findLastIndex(({ area }) => area) > 0;
    const hasHeaps = parts.some(({ isHeap }) => isHeap);
    if (!hasHeaps && !isMasked && !(isStacked && items[0].within.length)) return items;
    const seen: SeenParts = new Map();
    for (const [i, part] of parts.entries()) {
      if (!staysLine(part)) continue;
      const lines = seenLines(part, [...masks, ...neighbours[i].above.map(above => parts[above])]);
      if (lines) seen.set(part, lines);
    }
    const areas = parts.filter(({ area }) => area);
    await trimOpaque(areas, areas.length < parts.length || isMasked);
    await findSeenAreas([...masks, ...areas], seen);
    return items.flatMap((item, i) => seenItems(item, partsOfItems[i], seen));
  } catch (error) {
    if (!(error instanceof UserError)) throw error;
    // What is too intricate to be parted stays as it is.
    warn(isMasked ? LEFT_OUT : SHOWING_THROUGH);
    return items;
  }
}

/** Whether one of two parts that meet isn't cut where the other covers it. */
function showsThrough(part: Part, below: Part): boolean {
  const isParted = part.paint ? below.area || below.paint || staysLine(part) : hidesAll(part) && below.area;
  return !isParted;
}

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
