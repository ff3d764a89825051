import { deepEqual } from '../../base/equal';
import { type Needs, takeOver } from '../../core/document/definitions';
import type { Document } from '../../core/document/document';
import type { Swatch } from '../../core/document/node';
import type { Cmyk, Paint } from '../../core/document/paint-types';
import type { ColorModeId } from '../../engines/paint/color-modes';
import { withoutSwatch } from '../../engines/paint/swatch-link';
import { addSwatch, newSwatchId, swatchById, swatchesOf, swatchGroupsOf } from '../../engines/paint/swatches';
import { packItems } from '../../files/libraries/library-needs';

/** A swatch outside a document. It refers to its color group by name. */
export interface LibrarySwatch {
  name: string;
  paint: Paint;
  global?: true;
  spot?: true;
  mode?: ColorModeId;
  spotCmyk?: Cmyk;
  group?: string;
  /** Records that the paint depends on, such as its pattern or the spot colors of a gradient. */
  needs?: Needs;
}

export interface SwatchLibrary {
  id: string;
  name: string;
  swatches: readonly LibrarySwatch[];
}

/** Converts the document's swatches that match `isWanted` to library swatches. */
export function toLibrarySwatches(
  doc: Document,
  isWanted: (swatch: Swatch) => boolean = () => true,
): LibrarySwatch[] {
  const groups = new Map(swatchGroupsOf(doc).map(({ id, name }) => [id, name]));
  const swatches = swatchesOf(doc)
    .filter(isWanted)
    .map(({ name, paint, global, spot, mode, spotCmyk, group }): LibrarySwatch => {
      const groupName = group && groups.get(group);
      return {
        name,
        paint: 'swatchId' in paint ? withoutSwatch(paint) : paint,
        ...(global && { global }),
        ...(spot && { spot }),
        ...(mode && mode !== 'rgb' && { mode }),
        ...(spotCmyk && { spotCmyk }),
        ...(groupName && { group: groupName }),
      };
    });
  return packItems(doc, swatches);
}

/**
 * Returns the document's swatch for a library swatch and adds it if it is missing. Must run inside a
 * transaction.
 */
export function takeLibrarySwatch(doc: Document, { needs = {}, group: _, ...given }: LibrarySwatch): Swatch {
  if (given.global) {
    const id = newSwatchId();
    return swatchById(doc, takeOver(doc, { ...needs, swatches: [{ ...given, id }] }, id))!;
  }
  const swatch = takeOver(doc, needs, given);
  const same = swatchesOf(doc).find(
    ({ name, paint }) => name === swatch.name && deepEqual(paint, swatch.paint),
  );
  return same ?? swatchById(doc, addSwatch(doc, swatch))!;
}
