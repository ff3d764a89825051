import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';
import { registerForeignReader } from '../foreign/foreign-readers';
import { placeHandlers } from '../importers';

const opening = loadOnce(() => import('./open-dxf'));

/** Opens and places DXF drawings. */
export function installDxf(app: App): void {
  registerForeignReader(app, 'dxf', {
    types: { description: 'DXF', accept: { 'application/dxf': ['.dxf'] } },
    open: async (...given) => (await opening()).openDxf(...given),
  });
  placeHandlers.dxf = async (...given) => (await opening()).placeDxf(...given);
}
