import type { DocumentView } from '../../core/document/document-view';
import type { Swatch } from '../../core/document/node';
import type { Cmyk, Paint } from '../../core/document/paint-types';
import { findPattern, type PatternSwatch } from '../../symbols/patterns/pattern-definitions';
import { selfContainedPattern } from '../../symbols/patterns/self-contained';
import type { ColorModeId } from '../model/color-modes';
import { withoutSwatch } from '../model/swatch-link';
import { swatchesOf, swatchGroupsOf } from '../swatches/swatches';

/** A swatch outside any document. Its colour group goes by name, and a pattern brings its definition. */
export interface LibrarySwatch {
  name: string;
  paint: Paint;
  global?: true;
  spot?: true;
  mode?: ColorModeId;
  spotCmyk?: Cmyk;
  group?: string;
  pattern?: PatternSwatch;
}

export interface SwatchLibrary {
  id: string;
  name: string;
  swatches: readonly LibrarySwatch[];
}

/** Swatches of a document as others can take them over; those that `isWanted`, in their order. */
export function toLibrarySwatches(
  doc: DocumentView,
  isWanted: (swatch: Swatch) => boolean = () => true,
): LibrarySwatch[] {
  const groups = new Map(swatchGroupsOf(doc).map(({ id, name }) => [id, name]));
  return swatchesOf(doc)
    .filter(isWanted)
    .map(({ name, paint, global, spot, mode, spotCmyk, group }): LibrarySwatch => {
      const pattern = paint.type === 'pattern' && findPattern(doc, paint.id);
      const groupName = group && groups.get(group);
      return {
        name,
        paint: structuredClone('swatchId' in paint ? withoutSwatch(paint) : paint),
        ...(global && { global }),
        ...(spot && { spot }),
        ...(mode && mode !== 'rgb' && { mode }),
        ...(spotCmyk && { spotCmyk: { ...spotCmyk } }),
        ...(groupName && { group: groupName }),
        ...(pattern && { pattern: structuredClone(selfContainedPattern(doc, pattern)) }),
      };
    });
}
