import { FIRST_INSTALLERS, type Installer, installFirst } from './install-first';
import { installLater, LATER_INSTALLERS } from './install-later';
import type { App } from './shell/app/app';

/** All features. The order of installation doesn't matter. */
export const INSTALLERS: readonly Installer[] = [...FIRST_INSTALLERS, ...LATER_INSTALLERS];

/** Installs all features at once, for pages that don't need a fast first canvas, such as tests. */
export function installFeatures(app: App): Promise<unknown> {
  return Promise.all([installFirst(app), installLater(app)]);
}
