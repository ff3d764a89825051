/*
 * Renders comment threads as a list whose entries expand to messages, a reply field and actions. A
 * draw asks the comment controller for the current threads and looks up long-lived elements by
 * key, while heads, plain messages and buttons are built anew. Clicks change the controller or the
 * local state for expansion and editing, and then a redraw is requested from the owner where
 * needed. Unsent replies and edits live in a map that the owner passes in.
 */
import { pluralCount } from '../../base/plural-count';
import type { Editor } from '../../core/editor/editor';
import { threadMessages } from '../../engines/sharing/comment-operations';
import type { CommentMessage, CommentThread } from '../../engines/sharing/records';
import { relativeTime } from '../../files/relative-time';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { announce } from '../../shell/ui/notices/announce';
import { iconButton } from '../../shell/ui/small-controls';
import { personAvatar } from '../sharing/person-avatar';
import { commentComposer } from './comment-composer';
import { pinColor } from './comment-pins';
import type { ListedThread } from './comments-controller';
import { KeptElements, placeChildren } from './kept-elements';
import { renderMentions } from './mentions';

export interface ThreadActions {
  redraw(): void;
  /** Without `message`, deletes the whole thread. */
  confirmDelete(thread: string, message?: string): void;
}

/** The list of a document's threads. Expanded ones show their messages and a reply field. */
export class ThreadList {
  readonly el = buildElement('ol.comment-threads', { 'aria-label': 'Discussions' });
  readonly editor: Editor;
  private readonly app: App;
  /**
   * Unsent text of the reply and edit fields, under keys such as `reply-` or `edit-` plus an id.
   * It is handed to the composers as their `store`.
   */
  private readonly texts: Map<string, string>;
  private readonly actions: ThreadActions;
  private readonly kept = new KeptElements();
  /**
   * Ids of threads that stay open without being active. The set is the caller's and is changed in
   * place, so another list given the same set starts with the same threads open.
   */
  private readonly expanded: Set<string>;
  /** The id of the message being edited. */
  private editing: string | null = null;
  /**
   * Stored by `draw` before it renders, because `renderMessage` needs the names to highlight
   * mentions.
   */
  private names: readonly string[] = [];

  constructor(
    app: App,
    editor: Editor,
    texts: Map<string, string>,
    expanded: Set<string>,
    actions: ThreadActions,
  ) {
    this.expanded = expanded;
    this.app = app;
    this.editor = editor;
    this.texts = texts;
    this.actions = actions;
  }

  /**
   * Heads are replaced on each draw, so look this up again afterwards instead of holding on to the
   * element. It is null if no listed thread is active.
   */
  get activeHead(): HTMLElement | null {
    return this.el.querySelector('.comment-thread.active > .comment-head');
  }

  /** Renders the current threads and highlights mentions of `names`. Returns whether there are any. */
  draw(names: readonly string[]): boolean {
    const { comments } = this.app;
    this.names = names;
    const listed = comments!.listed();
    this.kept.begin();
    placeChildren(this.el, ...listed.map(each => this.renderThread(each)));
    return listed.length > 0;
  }

  private renderThread({ thread, number }: ListedThread): HTMLElement {
    const { id, resolved } = thread;
    const comments = this.app.comments!;
    const isActive = comments.active === id;
    // Several threads can be open at once, but just one is active.
    const isOpen = isActive || this.expanded.has(id);
    const el = this.kept.get(`thread ${id}`, () => buildElement('li.comment-thread'));
    el.classList.toggle('active', isActive);
    el.classList.toggle('resolved', resolved);
    const mayComment = comments.canComment();
    // A resolved thread has to be reopened before it takes replies. Open, it still shows its
    // messages and actions.
    const answers = isOpen && mayComment && !resolved;
    placeChildren(
      el,
      this.renderHead(thread, number, isOpen),
      isOpen && this.renderMessages(thread, number),
      answers && this.kept.get(`reply ${id}`, () => this.replyField(id, number)),
      isOpen && this.renderActions(thread, mayComment),
    );
    return el;
  }

  private renderHead(thread: CommentThread, number: number, isOpen: boolean): HTMLElement {
    // Deleted messages count neither as replies nor as the preview. With four messages, one of
    // them deleted, the head says "2 replies". If all are deleted, `first` is undefined and the
    // name falls back to "Someone".
    const visible = threadMessages(thread).filter(({ deleted }) => !deleted);
    const [first, ...replies] = visible;
    const count = replies.length && pluralCount(replies.length, 'reply', 'replies');
    // Without replies `count` is 0, which the filter drops, so a resolved thread reads "Resolved"
    // with no stray separator.
    const extra = [count, thread.resolved && 'Resolved'].filter(Boolean).join(' · ');
    return buildElement(
      'button.comment-head',
      { type: 'button', 'aria-expanded': String(isOpen), onclick: () => this.toggle(thread.id, isOpen) },
      buildElement('span.sr-only', `Comment ${number}`),
      buildElement(
        'span.comment-number',
        { 'aria-hidden': 'true', style: { backgroundColor: pinColor(thread) } },
        number,
      ),
      buildElement(
        'span.comment-summary',
        buildElement('span.comment-line', nameOf(first), timeOf(thread.created)),
        !isOpen && buildElement('span.comment-preview', first?.text),
        extra && buildElement('span.comment-extra', extra),
      ),
    );
  }

  /**
   * `isOpen` is the state at the time of drawing. A thread is open if it is active or in
   * `expanded`, so closing has to deal with both, or the next draw would show it open again.
   */
  private toggle(id: string, isOpen: boolean): void {
    const comments = this.app.comments!;
    if (isOpen) {
      this.expanded.delete(id);
      comments.close(id);
      this.actions.redraw();
    } else {
      this.expanded.add(id);
      comments.open(id);
    }
  }

  private renderMessages(thread: CommentThread, number: number): HTMLElement {
    const el = this.kept.get(`messages ${thread.id}`, () =>
      buildElement('ol.comment-messages', { 'aria-label': `Comment ${number} messages` }),
    );
    // Includes deleted messages, which keep their place in the conversation as a short notice.
    placeChildren(el, ...threadMessages(thread).map(message => this.renderMessage(thread, message)));
    return el;
  }

  private renderMessage(thread: CommentThread, message: CommentMessage): HTMLElement {
    const { id, author, text, created, edited, deleted } = message;
    const comments = this.app.comments!;
    // Checked before `editing`, so a message that is deleted during an edit shows the notice and
    // no field.
    if (deleted) return buildElement('li.comment-message.deleted', 'Comment deleted');
    if (this.editing === id)
      return this.kept.get(`edit ${id}`, () => buildElement('li', this.editField(thread.id, message)));
    // Moderators get no buttons on messages of others. They can delete a whole thread through
    // `renderActions`.
    const isOwn = comments.isMine(message) && comments.canComment();
    return buildElement(
      'li.comment-message',
      personAvatar(author?.name ?? '', author?.id),
      buildElement(
        'div.comment-content',
        buildElement(
          'div.comment-line',
          nameOf(message),
          timeOf(created),
          edited && buildElement('span.comment-time', '(edited)'),
          isOwn && iconButton('pencil', 'Edit comment', () => this.edit(id), { size: 14 }),
          isOwn &&
            iconButton('trash', 'Delete comment', () => this.actions.confirmDelete(thread.id, id), {
              size: 14,
            }),
        ),
        buildElement('p.comment-text', renderMentions(text, this.names)),
      ),
    );
  }

  /**
   * One message is edited at a time. Starting on another closes the first field, but text typed
   * there stays in `texts`. The field exists only after the redraw, so focusing must come last,
   * and null ends the edit and finds nothing to focus.
   */
  private edit(message: string | null): void {
    this.editing = message;
    this.actions.redraw();
    this.el.querySelector<HTMLElement>(`[data-key="edit-${message}"] textarea`)?.focus();
  }

  private editField(thread: string, { id, text }: CommentMessage): HTMLElement {
    // The key also becomes the composer's `data-key`, by which `edit` finds the field.
    return commentComposer(this.app, {
      key: `edit-${id}`,
      label: 'Edit comment',
      initial: text,
      submitLabel: 'Save',
      store: this.texts,
      // Leaves the edit state first, so a draw caused by the change shows the message again and
      // not the field.
      onSubmit: changed => {
        this.edit(null);
        this.app.comments!.edit(thread, id, changed);
      },
      onCancel: () => this.edit(null),
    });
  }

  private replyField(id: string, number: number): HTMLElement {
    // A key per thread keeps unfinished replies to different threads apart. The composer empties
    // itself on submit, so the same field can take the next reply.
    return commentComposer(this.app, {
      key: `reply-${id}`,
      label: `Reply to comment ${number}`,
      placeholder: 'Reply. Type @ to mention someone.',
      submitLabel: 'Reply',
      store: this.texts,
      onSubmit: text => {
        this.app.comments!.reply(id, text);
        announce('Reply sent.');
      },
    });
  }

  private renderActions(thread: CommentThread, mayComment: boolean): HTMLElement {
    const { id, resolved } = thread;
    const comments = this.app.comments!;
    // Needs the right to comment in either case, plus being the thread's author or a moderator.
    // "Show on Canvas" has no such condition and is there for viewers too.
    const mayDelete = mayComment && (comments.isMine(thread) || comments.canModerate());
    const settle = () => {
      // Asks for the opposite of the state that was drawn, so one button both resolves and
      // reopens.
      comments.resolve(id, !resolved);
      announce(resolved ? 'Comment reopened.' : 'Comment resolved.');
    };
    return buildElement(
      'div.comment-actions',
      action('locate', 'Show on Canvas', () => comments.reveal(thread)),
      mayComment && action(resolved ? 'rotate-ccw' : 'circle-check', resolved ? 'Reopen' : 'Resolve', settle),
      mayDelete && action('trash', 'Delete', () => this.actions.confirmDelete(id)),
    );
  }
}

/** Guests are marked, since they can type any name. */
const nameOf = (message: CommentMessage | undefined) =>
  buildElement(
    'span.comment-author',
    (message?.author?.name || 'Someone') + (message?.author?.guest ? ' · guest' : ''),
  );

/**
 * The relative time is worked out when drawing and doesn't advance by itself. The tip holds the
 * full local date and time.
 */
const timeOf = (time: number) =>
  buildElement('span.comment-time', { 'data-tip': new Date(time).toLocaleString() }, relativeTime(time));

const action = (iconName: string, label: string, onclick: () => void) =>
  buildElement('button.comment-action', { type: 'button', onclick }, icon(iconName, 14), label);
