import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Rect } from '../../core/geometry/types';
import { rgbToHex } from '../../engines/paint/color';
import { textOutlinesForIds } from '../../io/text-outlines';
import type { App } from '../../shell/app/app';
import { type FlattenedArtwork, flattenTransparencyGroups } from '../eps/transparency-groups';
import { spotToProcessView } from '../print/document-views';
import { type FlatShape, regionColor } from './blend-tree';
import type { FlattenerPreset } from './flattener-preset';
import { type InksOfRegion, inkMixer } from './shape-inks';

export interface FileColors {
  /** Whether the file uses CMYK colors. */
  isCmyk: boolean;
  /** Whether spot inks keep their own plates. */
  keepsSpots?: boolean;
  /** The exported areas. Defaults to the whole document. */
  areas?: readonly Rect[];
  signal?: AbortSignal;
}

/**
 * Flattens artwork to opaque shapes for formats without transparency, as far as possible. Texts stay texts:
 * their outlines are only used to find overlaps.
 */
export function flattenForFile(
  app: Pick<App, 'textOutlines'>,
  doc: Document,
  ids: readonly string[] | null | undefined,
  { balance }: Pick<FlattenerPreset, 'balance'>,
  { isCmyk, keepsSpots = true, areas, signal }: FileColors,
): Promise<FlattenedArtwork> {
  const mixIn = (view: DocumentView) => inkMixer(keepsSpots ? view : spotToProcessView(view));
  const mix = isCmyk ? mixIn(doc) : mixLight;
  const optionsFor = async (copy: DocumentView, group: readonly string[]) => {
    signal?.throwIfAborted();
    const textOutlines = await textOutlinesForIds(app, copy, { ids: group, signal });
    return { balance, mix, textOutlines };
  };
  return flattenTransparencyGroups(doc, ids, optionsFor, areas);
}

/** Returns the screen color of overlapping shapes. */
const mixLight: InksOfRegion = seen => {
  if (!seen.every(({ color }) => color)) return null;
  const [r, g, b] = regionColor(seen as FlatShape[], [...seen.keys()]).map(value => 255 * value);
  return { type: 'solid', color: rgbToHex({ r, g, b }) };
};
