import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';
import { registerForeignReader } from '../foreign/foreign-readers';
import { placeHandlers } from '../importers';

const opening = loadOnce(() => import('./open-eps'));

/** Opens and places EPS and PostScript files. */
export function installPostScriptReader(app: App): void {
  registerForeignReader(app, 'eps', {
    types: {
      description: 'EPS and PostScript',
      accept: { 'application/postscript': ['.eps', '.epsf', '.epsi', '.ps'] },
    },
    open: async (...given) => (await opening()).openEps(...given),
  });
  placeHandlers.eps = async (...given) => (await opening()).placeEps(...given);
}
