import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import { recordsNamedIn } from '../../core/document/named-records';
import type { Asset, Swatch } from '../../core/document/node';
import type { Cmyk, Paint } from '../../core/document/paint-types';
import type { ColorModeId } from '../model/color-modes';
import { ensurePattern, findPattern, type PatternSwatch, patternsOf } from '../model/pattern-definitions';
import { withoutSwatch } from '../model/swatch-link';
import { swatchesOf, swatchGroupsOf } from '../model/swatches';
import { patternsNamedIn } from '../patterns/pattern-clipboard';
import { selfContainedPattern } from '../patterns/self-contained';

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
  /** The patterns that this one is painted with. */
  patterns?: readonly PatternSwatch[];
  /** The pictures in all of them, by id. */
  assets?: Readonly<Record<string, Asset>>;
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
        ...(pattern && structuredClone(packedPattern(doc, pattern))),
      };
    });
}

/** Gives a document the pattern of a swatch, with all that it needs. Inside a transaction. */
export function ensureSwatchPattern(
  doc: Document,
  { pattern, patterns = [], assets = {} }: LibrarySwatch,
): void {
  if (!pattern) return;
  for (const [id, asset] of Object.entries(assets)) if (!doc.assets.has(id)) doc.assets.set(id, asset);
  for (const each of [pattern, ...patterns]) ensurePattern(doc, each);
}

function packedPattern(
  doc: DocumentView,
  given: PatternSwatch,
): Pick<LibrarySwatch, 'pattern' | 'patterns' | 'assets'> {
  const pattern = selfContainedPattern(doc, given);
  const others = patternsOf(doc).filter(({ id }) => id !== given.id);
  const patterns = patternsNamedIn(pattern.art, others).map(each => selfContainedPattern(doc, each));
  const assets = recordsNamedIn([pattern, ...patterns], doc.assets);
  return {
    pattern,
    ...(patterns.length && { patterns }),
    ...(assets.size && { assets: Object.fromEntries(assets) }),
  };
}
