import { deepEqual } from '../../base/equal';
import { defineKind, freeName, isNamesake } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import { mapRecords } from '../../core/document/named-records';
import type { Swatch } from '../../core/document/node';
import type { ColorFields } from '../../core/document/paint-types';
import { printableInkName } from './ink-names';
import { followColor } from './swatch-link';
import { swatchesOf } from './swatches';

declare module '../../core/document/definitions' {
  interface Needs {
    /** Spot inks and other global colors. */
    swatches?: readonly Swatch[];
  }
}

/**
 * Copies global colors to another document with the artwork that uses them. Spot inks are identified by name,
 * so an existing one with the same name is used.
 */
export const SWATCH_KIND = defineKind<Swatch>({
  key: 'swatches',
  list: swatchesOf,
  isSame(own, given) {
    if (own.spot || given.spot)
      return !!own.spot && !!given.spot && printableInkName(own) === printableInkName(given);
    return !!own.global && isNamesake(own, given) && deepEqual(own.paint, given.paint);
  },
  add(doc, { group: _, ...given }) {
    const name = given.spot ? printableInkName(given) : freeName(given.name, swatchesOf(doc));
    doc.updateRoot({ swatches: [...swatchesOf(doc), { ...given, name }] });
    return given.id;
  },
  follow: followSwatches,
});

/**
 * Updates linked colors to the swatches of a document. Tints stay unchanged if their swatch is the same in
 * both documents, since other programs may have mixed them differently.
 */
function followSwatches<T>(doc: Document, artwork: T, given: readonly Swatch[]): T {
  const swatches = new Map(swatchesOf(doc).map(swatch => [swatch.id, swatch]));
  const paints = new Map(given.map(({ id, paint }) => [id, paint]));
  return mapRecords(artwork, record => {
    const { swatchId, color, tint } = record as Partial<ColorFields>;
    const swatch = swatchId && typeof color === 'string' && swatches.get(swatchId);
    if (!swatch) return record;
    if (tint !== undefined && swatch.global && deepEqual(swatch.paint, paints.get(swatch.id))) return record;
    return followColor(record as ColorFields, swatch.global ? swatch.paint : null);
  });
}
