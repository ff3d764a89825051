import { loadOnce } from '../base/load-once';
import { plug } from '../base/plug';
import { selectedImages } from '../live/trace/trace-object';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import { extraSections, lateSection } from '../shell/panels/properties-section';
import { addIcons } from '../shell/ui/icons';
import { lazyTool } from '../tools/base/lazy-tool';
import { croppableImage } from './crop/crop-session';
import type { CropImageTool } from './crop/crop-tool';
import { PICTURE_ICONS } from './picture-icons';

const embedding = loadOnce(() => import('./embed-images'));

/** Installs what is done to the pixels of placed pictures: cropping, embedding, making tiles of them. */
export function installPictures(app: App): void {
  addIcons(PICTURE_ICONS);
  app.registerTool(
    lazyTool(
      {
        id: 'crop-image',
        label: 'Crop Image',
        icon: 'image-crop',
        hint: 'Drag the crop box or its handles. Shift keeps proportions. Enter applies, Escape cancels.',
        cursor: 'default',
        ownKeys: ['Enter', 'Escape', 'ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown'],
      },
      async () => (await import('./crop/crop-tool')).CropImageTool,
    ),
  );
  app.own(
    plug(extraSections, {
      id: 'crop-image',
      title: 'Cropping',
      when: () => app.cropSession,
      build: lateSection(async () => (await import('./crop/crop-section')).croppingSection),
    }),
    plug(extraSections, {
      id: 'trace-image',
      title: 'Image',
      when: editor =>
        !app.cropSession &&
        editor.selection.size > 0 &&
        selectedImages(editor).length === editor.topSelection().length,
      build: lateSection(async () => (await import('./image-section')).imageSection),
    }),
  );
  app.commands.register(COMMANDS);
}

const COMMANDS: Command[] = [
  {
    id: 'object.cropImage',
    label: 'Crop Image',
    enabled: ({ editor }) => croppableImage(editor),
    checked: ({ toolId }) => toolId === 'crop-image',
    run: app => (app.cropSession ? (app.tool as CropImageTool).applyCrop() : app.setTool('crop-image')),
  },
  {
    id: 'object.mosaic',
    label: 'Create Object Mosaic...',
    enabled: ({ editor }) => selectedImages(editor).length === 1,
    run: async app => (await import('./mosaic/mosaic-dialog')).objectMosaicDialog(app),
  },
  {
    id: 'image.embed',
    label: 'Embed Image',
    enabled: ({ editor }) =>
      selectedImages(editor).some(({ asset }) => editor!.doc.assets.get(asset)?.external),
    run: async app => (await embedding()).embedSelectedImages(app),
  },
];
