/*
 * Connects picture files to the app: detecting, opening and placing them, and exporting TIFF. The
 * handlers registered here are thin and import their modules when called. Opening goes from
 * `detect` to `open`, which looks up the reader for the format in `foreignReaders`; placing goes
 * through `placeHandlers.image`. Both paths can reach the decoder added to `rasterDecoders`, which
 * handles TIFF, PSD and BMP.
 */
import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import type { App } from '../../shell/app/app';
import { hasEditor } from '../../shell/commands/conditions';
import { type ObjectKind, objectKinds } from '../../shell/panels/object-kinds';
import { exportFormats } from '../exporters';
import { withImportProgress } from '../import-progress';
import { placeHandlers, rasterDecoders } from '../importers';
import { detectForeignFormat, type ForeignFormat, isForeignPicture } from './detect-format';
import { foreignReaders, registerForeignReader } from './foreign-readers';
import { tiffFormat } from './tiff-format';

const choosing = loadOnce(() => import('../place-command'));
const placing = loadOnce(() => import('./place-image'));
const nodes = loadOnce(() => import('./image-node'));
const opening = loadOnce(() => import('./open-image'));
const decoding = loadOnce(() => import('./decode-beside-page'));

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

/** Opens and places pictures, also those that browsers don't show, and writes TIFF files. */
export function installForeignFormats(app: App): void {
  // Spreading the current value keeps what other features have already put there, such as the
  // extension lists that `registerForeignReader` extends.
  app.importers = {
    ...app.importers,
    image: async (file, options) => (await nodes()).imageNodeData(file, options),
    detect(name, start) {
      const format = detectForeignFormat(name, start);
      // Known bytes aren't enough: a DXF file gives null here until a reader for `dxf` is
      // registered.
      return format && foreignReaders.has(format) ? format : null;
    },
    open: async (bytes, { name, format }) =>
      foreignReaders.get(format as ForeignFormat)?.open(app, bytes, name),
  };
  // The list holds both the formats decoded here and those that browsers show, because detection
  // calls all of them `raster`.
  registerForeignReader(app, 'raster', {
    types: {
      description: 'Images',
      accept: {
        'image/*': [
          ...['.tif', '.tiff', '.bmp', '.dib', '.psd', '.psb'],
          ...['.png', '.jpg', '.jpeg', '.webp', '.gif'],
        ],
      },
    },
    open: async ({ prefs }, bytes, name) => (await opening()).openImage(bytes, name, prefs.get('units')),
  });
  placeHandlers.image = async (...given) => (await placing()).placeImage(...given);
  app.own(
    plug(rasterDecoders, async bytes => {
      // Null passes the picture on to the next decoder in `forBrowsers`. Testing the signature
      // first also avoids loading the decoder and showing progress for bytes it can't read.
      if (!isForeignPicture(bytes)) return null;
      const { decodeBesidePage } = await decoding();
      return withImportProgress(app, 'Reading image', onProgress => decodeBesidePage(bytes, onProgress));
    }),
  );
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
