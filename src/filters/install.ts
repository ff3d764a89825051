import { artworkModule, now } from '../base/artwork-modules';
import { loadOnce } from '../base/load-once';
import { plug } from '../base/plug';
import { EFFECT_TYPES } from '../core/live/effect-types';
import { svgWriterHooks } from '../io/export-hooks';
import type { App } from '../shell/app/app';
import { hasEditor, hasSelectedObjects } from '../shell/commands/conditions';
import './gallery-effect';
import './svg-filter-effect';
import { GALLERY_FILTERS } from '../engines/filters/gallery/gallery-filters';

const gallery = loadOnce(() => import('./dialogs/gallery-dialog'));
const svgFilters = loadOnce(() => import('./dialogs/svg-filter-dialog'));
const writing = artworkModule(() => import('./write-svg-filter-groups'));

/** Installs the effect gallery and SVG filters. */
export function installPixelEffects(app: App): void {
  EFFECT_TYPES.get('gallery')!.openDialog = async (app, options) =>
    (await gallery()).openEffectGallery(app, options);
  EFFECT_TYPES.get('svgFilter')!.openDialog = async (app, options) =>
    (await svgFilters()).openSvgFilterDialog(app, options);
  // Effects that SVG doesn't support have already been written as an image by an earlier hook.
  app.own(
    plug(svgWriterHooks.element, (node, writer, depth) =>
      node.effects?.some(({ type, hidden }) => type === 'svgFilter' && !hidden)
        ? now(writing)?.writeSvgFilterGroups(node, writer, depth)
        : null,
    ),
  );
  app.commands.register([
    {
      id: 'effect.svgFilter.apply',
      label: 'Apply SVG Filter...',
      enabled: hasSelectedObjects,
      run: async app => (await svgFilters()).openSvgFilterDialog(app),
    },
    {
      id: 'effect.svgFilter.import',
      label: 'Import SVG Filter...',
      enabled: hasEditor,
      run: async app => (await svgFilters()).importSvgFilters(app),
    },
    {
      id: 'effect.gallery',
      label: 'Effect Gallery...',
      enabled: hasSelectedObjects,
      run: async app => (await gallery()).openEffectGallery(app),
    },
    ...Array.from(GALLERY_FILTERS, ([focus, { label }]) => ({
      id: `effect.px.${focus}`,
      label: `${label}...`,
      enabled: hasSelectedObjects,
      run: async (app: App) => (await gallery()).openEffectGallery(app, { focus }),
    })),
  ]);
}
