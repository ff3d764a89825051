import { loadOnce } from '../base/load-once';
import { plug } from '../base/plug';
import type { Node } from '../core/document/node';
import type { Editor } from '../core/editor/editor';
import { lazyTool } from '../editing/gestures/lazy-tool';
import { selectedImages } from '../live/trace/trace-object';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { type ObjectKind, objectKinds } from '../shell/panels/object-kinds';
import { extraSections, lateSection } from '../shell/panels/properties-section';
import { addIcons } from '../shell/ui/icons';
import { croppableImage } from './crop/crop-session';
import type { CropImageTool } from './crop/crop-tool';
import { PICTURE_ICONS } from './picture-icons';

const embedding = loadOnce(() => import('./embed-images'));
const releasing = loadOnce(() => import('./links/release-image'));
const mosaic = loadOnce(() => import('./mosaic/mosaic-dialog'));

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

/** Installs the commands and tools for placed images, such as cropping and embedding, and the Links panel. */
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
  app.registerPanel(
    lazyPanel(
      { id: 'links', title: 'Links', icon: 'panel-links' },
      async () => (await import('./links/links-panel')).LinksPanel,
    ),
  );
  app.own(
    plug(objectKinds, PICTURES),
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

/** Returns the only image in the selection; null if there are none or several. */
function onlyImage(editor: Editor | null): Node | null {
  const images = editor?.selectedNodes().filter(({ type }) => type === 'image') ?? [];
  return images.length === 1 ? images[0] : null;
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
    run: async app => (await mosaic()).objectMosaicDialog(app),
  },
  {
    id: 'image.embed',
    label: 'Embed Image',
    enabled: ({ editor }) =>
      selectedImages(editor).some(({ asset }) => editor!.doc.assets.get(asset)?.external),
    run: async app => (await embedding()).embedSelectedImages(app),
  },
  {
    id: 'edit.editOriginal',
    label: 'Edit Original',
    enabled: ({ editor }) => !!onlyImage(editor),
    run: async app => (await releasing()).editOriginal(app, app.editor!, onlyImage(app.editor)!.id),
  },
];
