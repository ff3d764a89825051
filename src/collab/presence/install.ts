import { plug } from '../../base/plug';
import { overlayPainters } from '../../core/render/canvas-hooks';
import type { App } from '../../shell/app/app';
import { installCollabBar } from './collab-bar';
import { drawPresence } from './draw-presence';
import { publishPresence } from './publish-presence';

/** Shows who else is in a document and what they do there, and shows them the same of the user. */
export function installPresence(app: App): void {
  app.own(
    plug(overlayPainters, (context, editor) => {
      const session = app.collab?.sessionOf(editor);
      if (session) drawPresence(context, editor, session);
    }),
  );
  publishPresence(app);
  // Whoever is gone isn't drawn any more.
  app.collab?.on('change', editor => editor.emit('overlay'));
  app.on('complete', () => installCollabBar(app));
}
