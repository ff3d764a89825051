/*
 * Registers DXF as an export format, importing the exporter's code dynamically when its options or
 * a rendering are asked for.
 */
import { loadOnce } from '../../base/load-once';
import { type ExportFormat, exportFormats } from '../exporters';

/**
 * Both callbacks go through this one loader.
 */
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

/** Adds DXF export. */
export function installDxf(): void {
  exportFormats.set('dxf', DXF);
}
