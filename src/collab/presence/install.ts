import { plug } from '../../base/plug';
import { overlayPainters } from '../../core/render/canvas-hooks';
import type { App } from '../../shell/app/app';
import { installCollabBar } from './collab-bar';
import { drawPresence } from './draw-presence';
import { publishPresence } from './publish-presence';

/** Shows other participants in the document, and shares the user's presence with them. */
export function installPresenceOverlay(app: App): void {
  app.own(
    plug(overlayPainters, (context, editor) => {
      const session = app.collab?.sessionOf(editor);
      if (session) drawPresence(context, editor, session);
    }),
  );
  publishPresence(app);
  // Removes the pointers of participants who have left.
  app.collab?.on('change', editor => editor.emit('overlay'));
  app.on('complete', () => installCollabBar(app));
}
