import type { App } from '../app/app';
import type { Rulers } from './chrome-types';

/** The rulers' place in the window; they don't draw anything yet. */
export function createRulers(_app: App, _canvasWrap: HTMLElement): Rulers {
  return { refresh: () => {}, setPointer: () => {} };
}
