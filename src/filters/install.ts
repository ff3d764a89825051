import { loadOnce } from '../base/load-once';
import { EFFECT_TYPES } from '../core/live/effect-types';
import type { App } from '../shell/app/app';
import { hasSelectedObjects } from '../shell/commands/conditions';
import './gallery-effect';
import { GALLERY_FILTERS } from './pixel/gallery/gallery-filters';

const gallery = loadOnce(() => import('./dialogs/gallery-dialog'));

/** Installs the gallery of filters, whole and filter by filter. */
export function installPixelEffects(app: App): void {
  EFFECT_TYPES.get('gallery')!.openDialog = async (app, options) =>
    (await gallery()).openEffectGallery(app, options);
  app.commands.register([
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
