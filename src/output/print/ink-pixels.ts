import { documentCmykProfile } from '../../color/management/document-profiles';
import type { DocumentView } from '../../core/document/document-view';
import { asDrawn } from '../../core/document/edited-in-place';
import { shownLayers } from '../../core/editor/export-region';
import type { Rect } from '../../core/geometry/types';
import { artworkSettled } from '../../core/live/settled-artwork';
import { PROCESS_INK_NAMES, PROCESS_INKS } from '../../engines/color/icc/press-models';
import { profileBytes } from '../../engines/color/profiles/profile-registry';
import type { InkPicture } from '../../io/exporters';
import { normalizePrintSettings } from '../../io/print/print-settings';
import { pictureSize, renderRegion } from '../../raster/render-region';
import type { App } from '../../shell/app/app';
import { plateTransform, plateView } from './print-plates';

/**
 * Renders a region as the four process inks of the document's press. Plain black and colors with defined inks
 * are kept, all others are converted.
 */
export async function inkPixels(
  app: App,
  source: DocumentView,
  rect: Rect,
  { scale, ids }: { scale: number; ids?: readonly string[] | null },
): Promise<InkPicture | null> {
  const doc = asDrawn(source);
  const settings = normalizePrintSettings({ mode: 'separations', spotToProcess: true, layers: 'visible' });
  const transform = plateTransform(app, doc, settings);
  if (!transform) return null;
  await transform.prepare();
  const artwork = { doc, ids: ids ?? shownLayers(doc) };
  // Plates are made from the artwork as it is at that moment.
  await artworkSettled(doc, artwork.ids, { areas: [rect] });
  const pixelsOf = async (view: DocumentView) => {
    const canvas = await renderRegion(view, rect, {
      scale,
      ids,
      fits: true,
      addsWhite: true,
      artwork,
      background: '#ffffff',
    });
    const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
    canvas.width = canvas.height = 0;
    return data;
  };
  const plates = PROCESS_INKS.map(id => ({ id, name: PROCESS_INK_NAMES[id], spot: false, used: true }));
  const size = pictureSize(rect, scale);
  const inks = new Uint8Array(4 * size.width * size.height);
  for (const [channel, plate] of plates.entries()) {
    const data = await pixelsOf(plateView(app, doc, settings, plate));
    for (let i = 0; i < inks.length; i += 4) inks[i + channel] = 255 - data[i];
  }
  return { ...size, inks, profile: profileBytes(documentCmykProfile(app, doc)) };
}
