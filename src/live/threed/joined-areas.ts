import type { ColorFields } from '../../core/document/paint-types';
import type { Subpath } from '../../core/geometry/types';
import { mixInks } from '../../engines/paint/mix-inks';
import type { SourceItem } from './threed-model';

const OPAQUE = 0.999;

const joined = new WeakMap<readonly SourceItem[], SourceItem[]>();

/**
 * The same areas, with one in place of several that have the same outline, as the fills of one object do. As solids of
 * their own these would share all their faces, and shine through each other at every seam.
 */
export function joinAreas(items: readonly SourceItem[]): readonly SourceItem[] {
  if (items.length < 2) return items;
  let areas = joined.get(items);
  if (!areas) joined.set(items, (areas = items.reduce(addArea, [])));
  return areas;
}

function addArea(below: SourceItem[], item: SourceItem): SourceItem[] {
  const isSame = (other: SourceItem) => other.isArea === item.isArea && haveSameOutlines(other, item);
  if (opacityOf(item) >= OPAQUE) return [...below.filter(other => !isSame(other)), item];
  const last = below.at(-1);
  return last && isSame(last) ? [...below.slice(0, -1), laidOver(last, item)] : [...below, item];
}

/** What is seen where a translucent area lies on another one. */
function laidOver(below: SourceItem, above: SourceItem): SourceItem {
  const [under, over] = [opacityOf(below), opacityOf(above)];
  const opacity = over + under * (1 - over);
  const mixed = mixInks(colorOf(below), colorOf(above), opacity && over / opacity);
  return { ...above, paint: { type: 'solid', ...mixed }, color: mixed.color, opacity };
}

const colorOf = ({ paint, color }: SourceItem): ColorFields => (paint.type === 'solid' ? paint : { color });

/** How much an area hides of what lies behind it. */
export function opacityOf({ paint, opacity }: SourceItem): number {
  return opacity * (paint.type === 'solid' ? (paint.opacity ?? 1) : 1);
}

function haveSameOutlines({ subpaths: a }: SourceItem, { subpaths: b }: SourceItem): boolean {
  return a === b || (a.length === b.length && a.every((subpath, i) => isSameOutline(subpath, b[i])));
}

const FIELDS = ['x', 'y', 'ix', 'iy', 'ox', 'oy'] as const;

function isSameOutline({ anchors: a }: Subpath, { anchors: b }: Subpath): boolean {
  if (a === b) return true;
  const isNear = (k: number) => FIELDS.every(field => Math.abs(a[k][field] - b[k][field]) < 1e-6);
  return a.length === b.length && a.every((_, k) => isNear(k));
}
