import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Swatch } from '../../core/document/node';
import type { GradientPaint, Paint } from '../../core/document/paint-types';
import { type ChosenColor, chosenColor, colorKey } from '../../engines/paint/chosen-color';
import { isGradientPaint, sortedStops } from '../../engines/paint/gradient';
import { documentPaints, linkedSwatchIds } from '../../engines/paint/swatch-uses';
import { type ColorGroup, swatchesOf, swatchGroupsOf } from '../../engines/paint/swatches';

export type SwatchKind = 'process' | 'global' | 'spot' | 'gradient' | 'pattern' | 'other';

/** The sort order of the kinds. */
const SWATCH_KIND_ORDER: Readonly<Record<SwatchKind, number>> = {
  process: 0,
  global: 1,
  spot: 2,
  gradient: 3,
  pattern: 4,
  other: 5,
};

export function swatchKind({ paint, global, spot }: Swatch): SwatchKind {
  switch (paint?.type) {
    case 'solid':
      return spot ? 'spot' : global ? 'global' : 'process';
    case 'linear':
    case 'radial':
    case 'freeform':
      return 'gradient';
    case 'pattern':
      return 'pattern';
    default:
      return 'other';
  }
}

/** Sorts the swatches within their groups, starting with those without a group. */
export function sortSwatches(doc: Document, by: 'name' | 'kind' = 'name'): void {
  const names = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
  const ranks = new Map(swatchGroupsOf(doc).map(({ id }, i) => [id, i + 1]));
  const rank = ({ group }: Swatch) => ranks.get(group ?? '') ?? 0;
  const kind = (swatch: Swatch) => (by === 'kind' ? SWATCH_KIND_ORDER[swatchKind(swatch)] : 0);
  const swatches = swatchesOf(doc).toSorted(
    (a, b) => rank(a) - rank(b) || kind(a) - kind(b) || names.compare(a.name ?? '', b.name ?? ''),
  );
  doc.updateRoot({ swatches });
}

/** Returns the swatches that no paint is linked to or looks like. */
export function unusedSwatchIds(doc: Document): string[] {
  const links = new Set<string>();
  const looks = new Set<string>();
  for (const paint of documentPaints(doc)) {
    for (const id of linkedSwatchIds(paint)) links.add(id);
    const look = lookOf(paint);
    if (look) looks.add(look);
  }
  return swatchesOf(doc)
    .filter(({ id, paint }) => paint && !links.has(id) && !looks.has(lookOf(paint) ?? ''))
    .map(({ id }) => id);
}

/**
 * Returns a key to match swatches with paints. Null for freeform gradients, which are matched only by their
 * link.
 */
function lookOf(paint: Paint): string | null {
  if (paint.type === 'solid') return paint.color.toLowerCase();
  if (paint.type === 'pattern') return `pattern ${paint.id}`;
  return isGradientPaint(paint) ? gradientKey(paint) : null;
}

/**
 * Returns a key that is the same for gradients with the same type and stops, whatever their position and
 * angle.
 */
function gradientKey({ type, stops }: GradientPaint): string {
  const looks = sortedStops(stops).map(({ offset, color, opacity = 1, midpoint = 0.5 }) =>
    [offset, color.toLowerCase(), opacity, midpoint].join(' '),
  );
  return [type, ...looks].join(', ');
}

/** Returns the solid colors in the document that have no swatch, in document order. */
export function unsavedDocumentColors(doc: Document): ChosenColor[] {
  const known = new Set(
    swatchesOf(doc).flatMap(({ paint }) => (paint?.type === 'solid' ? colorKey(paint) : [])),
  );
  const found = new Map<string, ChosenColor>();
  for (const paint of documentPaints(doc)) {
    if (paint.type !== 'solid' || linkedSwatchIds(paint).length || known.has(colorKey(paint))) continue;
    if (!found.has(colorKey(paint))) found.set(colorKey(paint), chosenColor(paint));
  }
  return [...found.values()];
}

/** Filters a list of swatches. */
export interface SwatchFilter {
  show?: 'all' | 'color' | 'gradient' | 'pattern';
  query?: string;
}

export type SwatchRow = { kind: 'swatch'; swatch: Swatch } | { kind: 'group'; group: ColorGroup };

/**
 * Returns the ungrouped swatches, then each group with its swatches. A search hides groups without matches.
 */
export function swatchListRows(
  doc: DocumentView,
  { show = 'all', query = '' }: SwatchFilter = {},
): SwatchRow[] {
  const sought = query.trim().toLowerCase();
  const groups = swatchGroupsOf(doc);
  const known = new Set(groups.map(({ id }) => id));
  const matching = swatchesOf(doc).filter(
    ({ name, paint }) =>
      paint &&
      isShown(paint, show) &&
      ((name ?? '').toLowerCase().includes(sought) || solidColor(paint)?.includes(sought)),
  );
  const rowsOf = (swatches: Swatch[]) => swatches.map((swatch): SwatchRow => ({ kind: 'swatch', swatch }));
  const rows = rowsOf(matching.filter(({ group }) => !known.has(group ?? '')));
  for (const group of groups) {
    const members = matching.filter(swatch => swatch.group === group.id);
    if (members.length || group.name.toLowerCase().includes(sought))
      rows.push({ kind: 'group', group }, ...rowsOf(members));
  }
  return rows;
}

function isShown({ type }: Paint, show: SwatchFilter['show']): boolean {
  if (show === 'color') return type === 'solid';
  if (show === 'pattern') return type === 'pattern';
  return show !== 'gradient' || type === 'linear' || type === 'radial' || type === 'freeform';
}

function solidColor(paint: Paint | null | undefined): string | null {
  return paint?.type === 'solid' ? paint.color.toLowerCase() : null;
}
