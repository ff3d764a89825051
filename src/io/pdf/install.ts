/*
 * Registers the opening and placing of PDF files without loading the code for it. Both handlers
 * pass their arguments on to one module, which is imported at first use.
 */
import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';
import { registerForeignReader } from '../foreign/foreign-readers';
import { placeHandlers } from '../importers';

const opening = loadOnce(() => import('./open-pdf'));

/** Opens and places PDF files. */
export function installPdfReader(app: App): void {
  registerForeignReader(app, 'pdf', {
    types: { description: 'PDF', accept: { 'application/pdf': ['.pdf', '.ai'] } },
    open: async (...given) => (await opening()).openPdf(...given),
  });
  placeHandlers.pdf = async (...given) => (await opening()).placePdf(...given);
}
