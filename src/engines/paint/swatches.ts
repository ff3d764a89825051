import { deepEqual } from '../../base/equal';
import { copyName } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { newId } from '../../core/document/ids';
import type { Swatch } from '../../core/document/node';
import type { Cmyk, Paint } from '../../core/document/paint-types';
import type { ChosenColor } from './chosen-color';
import { hexToRgb } from './color';
import type { ColorModeId } from './color-modes';
import { fittingPaint } from './fitting-paint';
import { isGradientPaint } from './gradient';
import { stripGradientGeometry } from './gradient-edits';
import { freeInkName } from './ink-names';
import { withoutSwatch } from './swatch-link';
import { repointSwatchRefs } from './swatch-uses';

/**
 * Swatches are stored in the document's root record. Functions that change them must run inside a
 * transaction.
 */
declare module '../../core/document/node' {
  interface Swatch {
    /** Linked paints follow changes of the swatch. Always set for spot inks. */
    global?: true;
    /** A spot ink with its own printing plate. */
    spot?: true;
    /** The color model for editing. */
    mode?: ColorModeId;
    /** The id of its color group. */
    group?: string;
    /** The process inks that look like the spot ink. */
    spotCmyk?: Cmyk;
    /** The spot ink is printed with process inks. */
    printAsProcess?: true;
  }
  interface RootRecord {
    swatchGroups?: ColorGroup[];
    /**
     * How spot inks are converted to process inks: with each ink's own values, or from its color with the
     * press profile.
     */
    spotColors?: { definition?: 'cmyk' | 'lab' };
  }
}

export interface ColorGroup {
  id: string;
  name: string;
}

/** Options for a new swatch. Flags may be false. */
export type SwatchSpec = Pick<Swatch, 'paint'> &
  Partial<Pick<Swatch, 'id' | 'name' | 'mode' | 'group' | 'spotCmyk'>> & {
    global?: boolean;
    spot?: boolean;
    printAsProcess?: boolean;
  };

export function swatchesOf(doc: DocumentView): readonly Swatch[] {
  return doc.root.swatches ?? [];
}

export function swatchGroupsOf(doc: DocumentView): readonly ColorGroup[] {
  return doc.root.swatchGroups ?? [];
}

export function swatchById(doc: DocumentView, id: string | null | undefined): Swatch | undefined {
  return swatchesOf(doc).find(swatch => swatch.id === id);
}

export function newSwatchId(): string {
  return newId('sw');
}

/**
 * Returns the paint that an object gets from a swatch. Global colors are linked, and gradients fit the
 * object.
 */
export function paintFromSwatch({ id, paint, global }: Swatch): Paint | null {
  if (!paint) return null;
  const copy = structuredClone(paint);
  if (copy.type === 'solid') return { ...withoutSwatch(copy), ...(global && { swatchId: id }) };
  if (isGradientPaint(copy)) return stripGradientGeometry(copy);
  return copy.type === 'freeform' ? withoutSwatch(fittingPaint(copy)) : copy;
}

/** Returns the default name of a swatch with an RGB color. */
export function rgbSwatchName(hex: string): string {
  const { r, g, b } = hexToRgb(hex);
  return `R=${r} G=${g} B=${b}`;
}

/** Returns the default name of a swatch: by its inks, if it has some. */
export function colorSwatchName({ color, cmyk }: ChosenColor): string {
  return cmyk ? `C=${cmyk.c} M=${cmyk.m} Y=${cmyk.y} K=${cmyk.k}` : rgbSwatchName(color);
}

/** Adds a swatch and returns its id. */
export function addSwatch(doc: Document, spec: SwatchSpec, index = Number.POSITIVE_INFINITY): string {
  const { id = newSwatchId(), name, paint, mode, group, spot, spotCmyk, printAsProcess } = spec;
  const swatch: Swatch = {
    id,
    name: name || 'Swatch',
    paint,
    ...((spec.global || spot) && { global: true }),
    ...(spot && { spot: true }),
    ...(mode && { mode }),
    ...(group && { group }),
    ...(spot && spotCmyk && { spotCmyk: { ...spotCmyk } }),
    ...(spot && printAsProcess && { printAsProcess: true }),
  };
  doc.updateRoot({ swatches: swatchesOf(doc).toSpliced(Math.max(0, index), 0, swatch) });
  return id;
}

/**
 * Changes a swatch; `undefined` removes a field. Linked paints get its new color, or lose the link if it is
 * no longer global. Skips the nodes in `except`, which show the new color in another way.
 */
export function updateSwatch(
  doc: Document,
  id: string,
  patch: Partial<Swatch>,
  except?: ReadonlySet<string>,
): void {
  const swatches = swatchesOf(doc);
  const at = swatches.findIndex(swatch => swatch.id === id);
  if (at < 0) return;
  const old = swatches[at];
  const swatch = { ...old, ...patch };
  // The inks were entered for the old color.
  if (patch.paint && !patch.spotCmyk && colorOf(patch.paint) !== colorOf(old.paint)) delete swatch.spotCmyk;
  if (swatch.spot) swatch.global = true;
  else delete swatch.spot;
  if (!swatch.global) delete swatch.global;
  for (const key of Object.keys(patch) as (keyof Swatch)[]) if (swatch[key] === undefined) delete swatch[key];
  doc.updateRoot({ swatches: swatches.with(at, swatch) });
  const follow = (now: Swatch | null) => (each: string) => (each === id ? now : undefined);
  if (old.global && !swatch.global) repointSwatchRefs(doc, follow(null));
  else if (swatch.global && patch.paint && !deepEqual(patch.paint, old.paint))
    repointSwatchRefs(doc, follow(swatch), except);
}

const colorOf = (paint: Paint) => (paint.type === 'solid' ? paint.color.toLowerCase() : null);

/** Deletes swatches, and color groups with their swatches. */
export function deleteSwatches(doc: Document, ids: Iterable<string>): void {
  const listed = new Set(ids);
  const [groups, swatches] = [swatchGroupsOf(doc), swatchesOf(doc)];
  const keptGroups = groups.filter(({ id }) => !listed.has(id));
  const goesWithGroup = ({ group }: Swatch) => groups.some(({ id }) => id === group && listed.has(id));
  const kept = swatches.filter(swatch => !listed.has(swatch.id) && !goesWithGroup(swatch));
  doc.updateRoot({
    swatches: kept,
    ...(keptGroups.length < groups.length && { swatchGroups: keptGroups }),
  });
  const links = new Set(
    swatches.flatMap(swatch => (swatch.global && !kept.includes(swatch) ? swatch.id : [])),
  );
  if (links.size) repointSwatchRefs(doc, id => (links.has(id) ? null : undefined));
}

/** Moves swatches before another one or to the end, and into a group or out of all groups. */
export function moveSwatches(
  doc: Document,
  ids: Iterable<string>,
  beforeId: string | null,
  groupId: string | null = null,
): void {
  const listed = new Set(ids);
  const moving = swatchesOf(doc)
    .filter(({ id }) => listed.has(id))
    .map(({ group: _, ...swatch }): Swatch => (groupId ? { ...swatch, group: groupId } : swatch));
  const rest = swatchesOf(doc).filter(({ id }) => !listed.has(id));
  const at = rest.findIndex(({ id }) => id === beforeId);
  doc.updateRoot({ swatches: rest.toSpliced(at < 0 ? rest.length : at, 0, ...moving) });
}

/** Creates a color group from existing and new swatches. Returns its id. */
export function addColorGroup(
  doc: Document,
  name: string,
  {
    paints = [],
    swatchIds = [],
  }: { paints?: readonly { name: string; paint: Paint }[]; swatchIds?: readonly string[] } = {},
): string {
  const id = newId('swg');
  doc.updateRoot({ swatchGroups: [...swatchGroupsOf(doc), { id, name: name || 'Color Group' }] });
  if (swatchIds.length) moveSwatches(doc, swatchIds, null, id);
  for (const paint of paints) addSwatch(doc, { ...paint, group: id });
  return id;
}

export function renameColorGroup(doc: Document, id: string, name: string): void {
  const groups = swatchGroupsOf(doc).map(group => (group.id === id ? { ...group, name } : group));
  doc.updateRoot({ swatchGroups: groups });
}

/** Removes color groups but keeps their swatches. */
export function ungroupColorGroups(doc: Document, ids: Iterable<string>): void {
  const listed = new Set(ids);
  const groups = swatchGroupsOf(doc);
  const kept = groups.filter(({ id }) => !listed.has(id));
  if (kept.length === groups.length) return;
  const swatches = swatchesOf(doc).map((swatch): Swatch => {
    if (!swatch.group || !listed.has(swatch.group)) return swatch;
    const { group: _, ...free } = swatch;
    return free;
  });
  doc.updateRoot({ swatches, swatchGroups: kept });
}

/** Inserts a copy after each of these swatches. Returns the ids of the copies. */
export function duplicateSwatches(doc: Document, ids: Iterable<string>): string[] {
  const listed = new Set(ids);
  const copies: string[] = [];
  const swatches = swatchesOf(doc).flatMap(swatch => {
    if (!listed.has(swatch.id)) return swatch;
    const id = newSwatchId();
    copies.push(id);
    const name = copyName(swatch.name, swatchesOf(doc));
    return [swatch, { ...swatch, id, name: swatch.spot ? freeInkName(doc, name) : name }];
  });
  doc.updateRoot({ swatches });
  return copies;
}

/** Merges swatches into the first one, to which all links are changed. Returns its id. */
export function mergeSwatches(doc: Document, ids: Iterable<string>): string | null {
  const listed = new Set(ids);
  const [kept, ...others] = swatchesOf(doc).filter(({ id }) => listed.has(id));
  if (!others.length) return null;
  const gone = new Set(others.map(({ id }) => id));
  doc.updateRoot({ swatches: swatchesOf(doc).filter(({ id }) => !gone.has(id)) });
  const followed = kept.paint.type === 'solid' ? kept : null;
  repointSwatchRefs(doc, id => (gone.has(id) ? followed : undefined));
  return kept.id;
}
