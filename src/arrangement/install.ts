import type { App } from '../shell/app/app';
import { ARTBOARD_COMMANDS } from './artboards/artboard-commands';

/** Installs all that puts things in their places: artboards, guides, alignment. */
export function installArrangeFeatures(app: App): void {
  app.commands.register(ARTBOARD_COMMANDS);
}
