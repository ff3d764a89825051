import { FIRST_INSTALLERS, type Installer, installFirst } from './install-first';
import { installLater, LATER_INSTALLERS } from './install-later';
import type { App } from './shell/app/app';

/** All features. They find each other in whatever order they are installed. */
export const INSTALLERS: readonly Installer[] = [...FIRST_INSTALLERS, ...LATER_INSTALLERS];

/** Installs everything at once, for pages that have no use for an early canvas, as tests are. */
export function installFeatures(app: App): Promise<unknown> {
  return Promise.all([installFirst(app), installLater(app)]);
}
