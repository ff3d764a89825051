import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import type { App } from '../../shell/app/app';
import { hasEditor } from '../../shell/commands/conditions';
import { type ObjectKind, objectKinds } from '../../shell/panels/object-kinds';
import { exportFormats } from '../exporters';
import { tiffFormat } from './tiff-format';

const choosing = loadOnce(() => import('../place-command'));

const PICTURES: ObjectKind = {
  is: node => node.type === 'image',
  bar: ({ cmdButton, lock }) => [
    cmdButton('trace.make', 'Trace Image'),
    cmdButton('object.cropImage', 'Crop Image'),
    cmdButton('image.embed', 'Embed'),
    lock(),
  ],
  actions: { 'object.cropImage': 'Crop Image', 'trace.make': 'Trace Image', 'image.embed': 'Embed' },
};

/** Adds File > Place, what is done most with pictures, and TIFF files as a way out. */
export function installForeignFormats(app: App): void {
  app.own(plug(objectKinds, PICTURES));
  exportFormats.set('tiff', tiffFormat);
  app.commands.register({
    id: 'file.place',
    label: 'Place...',
    shortcut: 'Shift+Mod+P',
    enabled: hasEditor,
    run: async () => (await choosing()).placeCommand(app),
  });
}
