import { documentCmykProfile } from '../../color/management/document-profiles';
import { inkDocument, spotDocument } from '../../color/separations/plate-document';
import { platesUsed } from '../../color/separations/plates-used';
import type { DocumentView } from '../../core/document/document-view';
import type { Press } from '../../engines/color/icc/press';
import { PROCESS_INKS } from '../../engines/color/icc/press-models';
import type { PlateViews } from '../../io/pdf/write/pdf-writer-options';
import type { App } from '../../shell/app/app';
import { spotToProcessView } from '../print/document-views';

/**
 * Returns the document as each plate prints it, for rasterized artwork. Spot inks only have plates if
 * `keepsSpots` is set.
 */
export function plateViews(
  app: Pick<App, 'prefs'>,
  doc: DocumentView,
  press: Press,
  keepsSpots: boolean,
): PlateViews {
  const view = keepsSpots ? doc : spotToProcessView(doc);
  const spots = keepsSpots ? platesUsed(view, documentCmykProfile(app, view)).spots : [];
  return {
    process: PROCESS_INKS.map(ink => inkDocument(view, ink, press)),
    spots: new Map(Array.from(spots, id => [id, spotDocument(view, id)])),
  };
}
