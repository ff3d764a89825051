import { documentCmykProfile } from '../../color/management/document-profiles';
import { multipliedPlates, shadowedColors } from '../../color/separations/multiplied-plates';
import type { OwnInkPlate } from '../../color/separations/own-inks';
import { lightPlate, ownInkPlates, plateDocument } from '../../color/separations/plate-document';
import { platesUsed } from '../../color/separations/plates-used';
import type { DocumentView } from '../../core/document/document-view';
import { PROCESS_INKS } from '../../engines/color/icc/press-models';
import type { PlateViews } from '../../io/pdf/write/pdf-writer-options';
import type { App } from '../../shell/app/app';
import { spotToProcessView } from '../print/document-views';

/** What each plate prints of a document, for pictures of its artwork; spot inks have plates where `keepsSpots` says so. */
export function plateViews(app: Pick<App, 'prefs'>, doc: DocumentView, keepsSpots: boolean): PlateViews {
  const view = keepsSpots ? doc : spotToProcessView(doc);
  const own = ownInkPlates(view);
  const spots = keepsSpots ? platesUsed(view, documentCmykProfile(app, view)).spots : [];
  const ownViews = (viewOf: (plate: OwnInkPlate) => DocumentView) =>
    PROCESS_INKS.map(ink => (own.has(`own:${ink}`) ? viewOf(`own:${ink}`) : null));
  const multiplied = multipliedPlates(view);
  return {
    process: plateDocument(view, 'process'),
    own: ownViews(plate => plateDocument(view, plate)),
    light: lightPlate(view),
    multiplied: multiplied && { ...multiplied, bare: ownViews(multiplied.bare) },
    shadowed: shadowedColors(view),
    spots: new Map(Array.from(spots, id => [id, plateDocument(view, id)])),
  };
}
