import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Rect } from '../../core/geometry/types';
import { rgbToHex } from '../../engines/paint/color';
import { outlineTexts } from '../../io/text-outlines';
import type { App } from '../../shell/app/app';
import { type FlattenedArtwork, flattenTransparencyGroups } from '../eps/transparency-groups';
import { spotToProcessView } from '../print/document-views';
import { type FlatShape, regionColor } from './blend-tree';
import type { FlattenerPreset } from './flattener-preset';
import { type InksOfRegion, inkMixer } from './shape-inks';

export interface FileColors {
  /** Whether the file is written in inks. */
  isCmyk: boolean;
  /** Whether spot inks keep their plates in it. */
  keepsSpots?: boolean;
  /** All that the file shows of the document; absent means everything. */
  areas?: readonly Rect[];
  signal?: AbortSignal;
}

/**
 * The artwork of a file that knows no transparency, as far as opaque shapes can show it. Texts are told by the outlines of
 * their letters and stay texts.
 */
export function flattenForFile(
  app: Pick<App, 'textOutlines'>,
  doc: Document,
  ids: readonly string[] | null | undefined,
  { balance }: Pick<FlattenerPreset, 'balance'>,
  { isCmyk, keepsSpots = true, areas, signal }: FileColors,
): Promise<FlattenedArtwork> {
  const { textOutlines } = app;
  const mixIn = (view: DocumentView) => inkMixer(keepsSpots ? view : spotToProcessView(view));
  const mix = isCmyk ? mixIn(doc) : mixLight;
  const optionsFor = async (copy: DocumentView, group: readonly string[]) => {
    signal?.throwIfAborted();
    const outlines = textOutlines && (await outlineTexts(copy, textOutlines, { ids: group, signal }));
    return { balance, mix, textOutlines: outlines };
  };
  return flattenTransparencyGroups(doc, ids, optionsFor, { areas });
}

/** The colour that a screen shows where shapes overlap. */
const mixLight: InksOfRegion = seen => {
  if (!seen.every(({ color }) => color)) return null;
  const [r, g, b] = regionColor(seen as FlatShape[], [...seen.keys()]).map(value => 255 * value);
  return { type: 'solid', color: rgbToHex({ r, g, b }) };
};
