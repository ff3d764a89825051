/*
 * Sets up collaboration for an app: it creates the service, registers the sharing commands, runs
 * the other installers and then adapts saving and closing. The service is the shared state that
 * the later steps receive or reach through app.collab. Save, Save As and Close look up the
 * editor's session there and fall back to their ordinary behavior if there is none. A link in the
 * address is opened once the app is complete, and again when the hash changes.
 */
import { loadOnce } from '../base/load-once';
import { wrap } from '../base/plug';
import type { Editor } from '../core/editor/editor';
import { canCommentRole } from '../engines/sharing/roles';
import type { App } from '../shell/app/app';
import { CollabService } from './collab-service';
import { installComments } from './comments/install';
import { openShareLinkFromAddress } from './open-link';
import { installPresenceOverlay } from './presence/install';
import { installSharedHome } from './shared-home';
import { installViewOnlyGating } from './view-only';

declare module '../shell/app/app' {
  interface AppExtras {
    /** Shares documents and opens shared ones. */
    collab?: CollabService;
  }
}

const inviteDialog = loadOnce(() => import('./sharing/invite-dialog'));
const reviewDialog = loadOnce(() => import('./sharing/review-dialog'));
const shareDocument = loadOnce(() => import('./sharing/share-document'));

/** Installs collaboration. */
export function installCollaboration(app: App): void {
  const service = new CollabService(app);
  // Must be set before the installers below run. The presence overlay, for one, subscribes through
  // an optional app.collab and would silently skip that if it were missing.
  app.collab = service;
  const hasEditor = ({ editor }: App) => !!editor;
  app.commands.register([
    {
      id: 'file.invite',
      label: 'Invite to Edit...',
      enabled: hasEditor,
      run: async app => (await inviteDialog()).openInviteDialog(app),
    },
    {
      id: 'file.shareReview',
      label: 'Share for Review...',
      enabled: hasEditor,
      run: async app => (await reviewDialog()).openShareForReview(app),
    },
    {
      id: 'collab.stopSharing',
      label: 'Stop Sharing...',
      // Without a session the role is undefined, so this is disabled for documents that aren't
      // shared as well as for participants who don't own them.
      enabled: ({ editor }) => service.sessionOf(editor)?.role === 'owner',
      run: async app => (await shareDocument()).stopSharing(app, app.editor),
    },
  ]);
  installComments(app);
  installViewOnlyGating(app);
  installPresenceOverlay(app);
  installSharedHome(app);
  wrapSharedSave(app, service);
  const sendUnsent = () => void service.sendUnsent();
  window.addEventListener('online', sendUnsent, { signal: app.ended });
  const openLink = () => openShareLinkFromAddress(app);
  // A document opened from a link sends its own unsent changes, so the others are sent afterward.
  app.on('complete', () => void openLink().finally(sendUnsent));
  window.addEventListener('hashchange', () => void openLink(), { signal: app.ended });
}

/** Adapts Save, Save As and Close to shared documents. Only their owners have a file, beside the room. */
function wrapSharedSave(app: App, service: CollabService): void {
  type Test = (editor: Editor | null) => boolean;
  // A document that was never saved gets its first file as usual.
  const isShared: Test = editor => !!editor?.file && !!service.sessionOf(editor);
  const isKeptByRoom: Test = editor => editor?.file?.kind === 'shared' && isShared(editor);
  // Replaces a command only while the test accepts the editor, which is the one in the context or
  // else the active one. Both tests require an editor with a file, so run never gets null.
  const instead = (id: string, applies: Test, run: (editor: Editor, context: unknown) => unknown) => {
    app.commands.wrap(id, command => ({
      run(_, context) {
        const editor = (context as { editor?: Editor } | undefined)?.editor ?? app.editor;
        return applies(editor) ? run(editor!, context) : command.run(app, context);
      },
    }));
  };
  // A tab with a new name would go on changing what the others see.
  instead('file.saveAs', isShared, (_, context) => app.commands.run('file.saveCopy', context));
  instead('file.save', isKeptByRoom, async editor => {
    const session = service.sessionOf(editor)!;
    // Flushing first makes the pending list tell the outcome: if it is empty, everything is up to
    // date, otherwise the rest is kept or still being sent.
    await session.flush();
    if (!session.pending.length) app.notify('Shared documents save automatically. Everything is up to date.');
    else if (session.status === 'offline') tellKept(app);
    else app.notify('Sharing your latest changes...');
    return true;
  });
  app.own(
    wrap(app, 'closeDocument', close => async (editor = app.editor, options) => {
      const session = service.sessionOf(editor);
      // If another editor still has the same document, closing this one doesn't end the work on
      // it, so neither the flush nor the outbox is needed.
      if (!session || app.editors.some(other => other !== editor && other.doc === editor!.doc))
        return close(editor, options);
      await session.flush();
      if (session.pending.length && canCommentRole(session.role)) tellKept(app);
      // Awaited before closing, so that whatever the flush could not send is handed to the outbox
      // while the editor is still open.
      await service.outbox.write(session);
      return close(editor, { ...options, force: true });
    }),
  );
}

function tellKept(app: App): void {
  app.notify('Offline: your changes are kept on this device and will be shared when the connection returns.');
}
