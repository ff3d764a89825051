import { plug, wrap } from '../../../base/plug';
import { onArtwork, overlayPainters } from '../../../core/render/canvas-hooks';
import type { App } from '../../../shell/app/app';
import { spellingMenu } from './spelling-menu';
import { autoSpellOverlay } from './spelling-overlay';

/** Underlines unknown words on the canvas, and has its menu mend them. */
export function underlineSpelling(app: App): void {
  app.own(
    plug(overlayPainters, onArtwork(autoSpellOverlay)),
    wrap(app, 'showContextMenu', show => (x, y, first = []) => {
      show(x, y, [...spellingMenu(app, x, y), ...first]);
    }),
  );
}
