import { loadOnce } from '../../base/load-once';
import type { App } from '../../shell/app/app';
import { type ExportFormat, exportFormats } from '../exporters';
import { registerForeignReader } from '../foreign/foreign-readers';
import { placeHandlers } from '../importers';

const opening = loadOnce(() => import('./open-dxf'));
const exporting = loadOnce(() => import('./export-dxf'));

const DXF: ExportFormat = {
  label: 'DXF (dxf)',
  title: 'DXF',
  ext: 'dxf',
  mime: 'application/dxf',
  defaults: { version: 'R2000', unit: 'mm', curves: 'splines', fills: true, textOutlines: false },
  options: async (...given) => (await exporting()).dxfOptions(...given),
  render: async (...given) => (await exporting()).exportDxf(...given),
};

/** Opens, places and writes DXF drawings. */
export function installDxf(app: App): void {
  registerForeignReader(app, 'dxf', {
    types: { description: 'DXF', accept: { 'application/dxf': ['.dxf'] } },
    open: async (...given) => (await opening()).openDxf(...given),
  });
  placeHandlers.dxf = async (...given) => (await opening()).placeDxf(...given);
  exportFormats.set('dxf', DXF);
}
