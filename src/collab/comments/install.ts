/*
 * Connects comments to the app. One controller is shared by the tool, the panel, the commands and
 * the hooks, and it must be on the app before the panel's code is loaded, since the panel reads it
 * from there. A document's 'comments' event makes the controller refresh the list and the pins,
 * while comments that arrive from others are also searched for mentions of the user.
 */
import { plug } from '../../base/plug';
import { deletionHooks } from '../../core/document/deletion-hooks';
import { overlayPainters } from '../../core/render/canvas-hooks';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import { type MentionPart, mentionParts } from '../../engines/sharing/mentions';
import type { CommentOp } from '../../engines/sharing/records';
import type { App } from '../../shell/app/app';
import { eachDocument } from '../../shell/app/each-editor';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { drawCommentPins } from './comment-pins';
import { CommentsController } from './comments-controller';
import { knownNames } from './mentions';
import { pressCommentPins } from './press-pins';

declare module '../../shell/app/app' {
  interface AppExtras {
    comments?: CommentsController;
  }
}

const MENTION_TIME = 6000;

/** Installs comments, for shared and unshared documents. */
export function installComments(app: App): void {
  const comments = new CommentsController(app);
  app.comments = comments;
  app.registerTool(
    lazyTool(
      {
        id: 'comment',
        label: 'Comment',
        icon: 'message-square-plus',
        hint: 'Click an object or the canvas to add a comment. Esc leaves comment mode.',
      },
      async () => (await import('./comment-tool')).CommentTool,
    ),
  );
  app.registerPanel(
    lazyPanel(
      { id: 'comments', title: 'Comments', icon: 'message-square' },
      async () => (await import('./comments-panel')).CommentsPanel,
    ),
  );
  registerCommentCommands(app, comments);
  // The deletion hook also gets documents that no editor shows, which keepPlaces() sorts out
  // itself.
  app.own(
    plug(overlayPainters, (context, editor) => drawCommentPins(context, app, editor)),
    plug(deletionHooks, (doc, ids) => comments.keepPlaces(doc, ids)),
  );
  eachDocument(app, doc =>
    doc.on('comments', () => {
      comments.refresh();
      app.renderTabs();
    }),
  );
  app.on('complete', () => pressCommentPins(app));
  // No document changes when the tool does, so the panel needs this update to show whether comment
  // mode is on.
  app.on('tool', () => app.dock.update());
  installMentionNotices(app);
}

function registerCommentCommands(app: App, comments: CommentsController): void {
  // The tool to return to, shared by successive runs of the mode command. The first value serves
  // if comment mode was entered some other way.
  let before = 'selection';
  app.commands.register([
    {
      id: 'comments.mode',
      label: 'Comment Mode',
      checked: ({ toolId }) => toolId === 'comment',
      // Leaving the mode stays possible even if the user has lost the right to comment in the
      // meantime.
      enabled: ({ editor, toolId }) => editor && (toolId === 'comment' || comments.canComment()),
      run(app) {
        if (app.toolId === 'comment') {
          comments.cancelDraft();
          // Only an explicit false leads to the hand tool. Without canUseTool the result is
          // undefined, and the earlier tool is used.
          app.setTool(app.canUseTool?.(before) === false ? 'hand' : before);
          return;
        }
        before = app.toolId;
        app.setTool('comment');
        app.openPanel('comments');
      },
    },
    {
      id: 'comments.add',
      label: 'Add Comment',
      enabled: () => comments.canComment(),
      run: () => comments.startDraft(comments.defaultAnchor()),
    },
  ]);
}

/** Notifies the user when somebody else's comment mentions them. */
function installMentionNotices(app: App): void {
  const { collab } = app;
  collab?.on('remote-comments', ({ editor, ops, by }) => {
    const user = collab.sessionOf(editor)?.user;
    // Skips the user's own comments, which can come from another window under the same id.
    if (!user || by?.uuid === user.uuid) return;
    const names = knownNames(app, editor);
    const isMentioned = ({ mention }: MentionPart) => mention?.toLowerCase() === user.username.toLowerCase();
    // Several ops that arrive together give one notice at most, even if more than one mentions the
    // user.
    if (!ops.some(op => mentionParts(textOf(op), names).some(isMentioned))) return;
    app.notify(`${by?.username || 'Someone'} mentioned you in "${editor.name}".`, { timeout: MENTION_TIME });
  });
}

const textOf = (op: CommentOp): string => {
  // Without a message id the op is about the thread itself, like the moved anchors from
  // keepPlaces(), and has no text to search.
  if (op.m === undefined) return '';
  return ('create' in op ? op.create : op.set).text ?? '';
};
