import { loadOnce } from '../../../base/load-once';
import { exportFormats } from '../../../io/exporters';

const exporting = loadOnce(() => import('./threed-export'));

/** Registers the export formats for 3D programs. */
export function registerThreeDFormats(): void {
  exportFormats.set('obj', {
    label: 'Wavefront OBJ (obj)',
    title: 'OBJ',
    ext: 'obj',
    mime: 'model/obj',
    defaults: { orientation: 'view', units: 'mm' },
    options: async (_, values, kit) => (await exporting()).threeDExportOptions(values, kit, 'obj'),
    render: async (_, ...artwork) => (await exporting()).renderThreeDExport(...artwork, 'obj'),
  });
  exportFormats.set('glb', {
    label: 'glTF Binary (glb)',
    title: 'glTF',
    ext: 'glb',
    mime: 'model/gltf-binary',
    defaults: { orientation: 'view' },
    options: async (_, values, kit) => (await exporting()).threeDExportOptions(values, kit, 'glb'),
    render: async (_, ...artwork) => (await exporting()).renderThreeDExport(...artwork, 'glb'),
  });
}
