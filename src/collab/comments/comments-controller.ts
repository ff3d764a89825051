import { Emitter } from '../../base/emitter';
import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';
import {
  applyCommentOps,
  commentId,
  deleteMessageOps,
  deleteThreadOps,
  editMessageOps,
  newThreadOps,
  replyOps,
  resolveThreadOps,
  threadPinPosition,
  visibleThreads,
} from '../../engines/sharing/comment-operations';
import type {
  CommentAnchor,
  CommentAuthor,
  CommentMessage,
  CommentOp,
  CommentThread,
  DocumentComments,
} from '../../engines/sharing/records';
import { accountName } from '../../shell/app/account';
import type { App } from '../../shell/app/app';
import { revealPoint } from './reveal-point';

export type CommentFilter = 'open' | 'resolved' | 'all';
export type CommentPart = 'draft' | 'thread';

export interface CommentsEvents {
  /** The displayed comments have changed. `focus` is the part that should get the focus. */
  ui: { focus?: CommentPart };
}

export interface ListedThread {
  thread: CommentThread;
  /** The position among all threads of the document, independent of the filter. */
  number: number;
}

/** The unfinished comments of one document, kept while another one is active. */
interface Talk {
  active: string | null;
  draft: { anchor: CommentAnchor } | null;
  /** Unsent texts, by the key of their field. */
  readonly texts: Map<string, string>;
}

const commentsOf = (doc: Document) => doc.comments as DocumentComments | null;

/**
 * Reads and changes comments for the interface, in shared and unshared documents. Methods without an `editor`
 * are about the active document.
 */
export class CommentsController extends Emitter<CommentsEvents> {
  filter: CommentFilter = 'open';
  /** Whether to list only threads in which the user has written. */
  mine = false;
  private readonly app: App;
  private wished: CommentPart | undefined;
  private readonly talks = new WeakMap<Document, Talk>();

  constructor(app: App) {
    super();
    this.app = app;
  }

  /** The open thread of the active document. */
  get active(): string | null {
    return this.talk()?.active ?? null;
  }

  /** The new thread that the user is writing in the active document. */
  get draft(): Talk['draft'] {
    return this.talk()?.draft ?? null;
  }

  /** Returns the unsent texts of a document. */
  textsOf(doc: Document): Map<string, string> {
    return this.talkOf(doc).texts;
  }

  author(editor = this.app.editor): CommentAuthor {
    const user = this.session(editor)?.user;
    if (user) return { id: user.uuid, name: user.username, ...(user.guest && { guest: true }) };
    const name = accountName(this.app);
    const id = this.app.user?.uuid;
    return name && id ? { id, name } : { id: 'local', name: 'You' };
  }

  isMine({ author }: CommentThread | CommentMessage, editor = this.app.editor): boolean {
    const isLocal = author?.id === 'local' && !this.session(editor);
    return isLocal || author?.id === this.author(editor).id;
  }

  canComment(): boolean {
    const { editor } = this.app;
    return !!editor && (this.session(editor)?.canComment ?? !editor.doc.readOnly);
  }

  /** Whether the user may delete other people's comments. */
  canModerate(editor = this.app.editor): boolean {
    return !!editor && (this.session(editor)?.canEdit ?? true);
  }

  apply(ops: readonly CommentOp[], editor = this.app.editor): void {
    if (!editor) return;
    const session = this.session(editor);
    if (session) session.comment(ops);
    else editor.doc.setComments(applyCommentOps(commentsOf(editor.doc), ops));
  }

  threads(editor = this.app.editor): CommentThread[] {
    return editor ? visibleThreads(commentsOf(editor.doc)) : [];
  }

  /** Returns the threads that match the filter. */
  listed(editor = this.app.editor): ListedThread[] {
    const isWanted = ({ resolved }: CommentThread) =>
      this.filter === 'all' || resolved === (this.filter === 'resolved');
    const isOwn = (thread: CommentThread) =>
      this.isMine(thread, editor) ||
      Object.values(thread.messages).some(message => !message.deleted && this.isMine(message, editor));
    return this.threads(editor)
      .map((thread, index) => ({ thread, number: index + 1 }))
      .filter(({ thread }) => isWanted(thread) && (!this.mine || isOwn(thread)));
  }

  thread(id: string): CommentThread | undefined {
    return this.threads().find(thread => thread.id === id);
  }

  /** Returns the position of a thread's pin, in document points. */
  pin(thread: Pick<CommentThread, 'anchor'>, editor = this.app.editor) {
    return threadPinPosition(thread, id => editor?.nodeBounds(id));
  }

  anchorAt(x: number, y: number, node?: string | null): CommentAnchor {
    const bounds = node ? this.app.editor?.nodeBounds(node) : null;
    return bounds ? { x, y, node: node!, dx: x - bounds.x, dy: y - bounds.y } : { x, y };
  }

  /** Returns the default place for a new thread: the single selected object, or the center of the view. */
  defaultAnchor(): CommentAnchor {
    const { editor } = this.app;
    const [id, ...others] = editor?.topSelection() ?? [];
    const bounds = id && !others.length && editor!.selectionBounds(false);
    if (bounds) return this.anchorAt(bounds.x + bounds.w, bounds.y, id);
    return editor!.view.center;
  }

  startDraft(anchor: CommentAnchor): void {
    const { editor } = this.app;
    if (!editor) return;
    Object.assign(this.talkOf(editor.doc), { draft: { anchor }, active: null });
    this.app.openPanel('comments');
    revealPoint(this.app, editor, this.pin({ anchor }));
    this.refresh('draft');
  }

  cancelDraft(): void {
    const talk = this.talk();
    if (!talk?.draft) return;
    talk.draft = null;
    this.refresh();
  }

  /** Adds a thread in place of the draft, and returns its id. */
  addThread(text: string, anchor = this.draft?.anchor): string | null {
    const { editor } = this.app;
    const written = text.trim();
    if (!editor || !written || !anchor) return null;
    const id = commentId('ct');
    this.apply(newThreadOps(id, commentId('cm'), this.author(), written, anchor));
    Object.assign(this.talkOf(editor.doc), { draft: null, active: id });
    if (this.filter === 'resolved') this.filter = 'open';
    this.refresh();
    return id;
  }

  reply(thread: string, text: string): string | null {
    const written = text.trim();
    if (!written) return null;
    const id = commentId('cm');
    this.apply(replyOps(thread, id, this.author(), written));
    return id;
  }

  edit(thread: string, message: string, text: string): void {
    const written = text.trim();
    if (written) this.apply(editMessageOps(thread, message, written));
  }

  /** Deletes a message. Deleting the last one deletes the thread. */
  remove(id: string, message: string): void {
    const thread = this.thread(id);
    if (!thread) return;
    const isEmpty = Object.values(thread.messages).every(each => each.deleted || each.id === message);
    const mayDelete = this.isMine(thread) || this.canModerate();
    if (isEmpty) this.close(id);
    this.apply([...deleteMessageOps(id, message), ...(isEmpty && mayDelete ? deleteThreadOps(id) : [])]);
  }

  removeThread(id: string): void {
    this.close(id);
    this.apply(deleteThreadOps(id));
  }

  resolve(id: string, resolved = true): void {
    this.apply(resolveThreadOps(id, resolved, this.author()));
  }

  open(id: string, { reveal = true } = {}): void {
    const { editor } = this.app;
    if (!editor) return;
    const talk = this.talkOf(editor.doc);
    talk.active = id;
    // A draft that has text is kept.
    if (!talk.texts.get('draft')?.trim()) talk.draft = null;
    const thread = this.thread(id);
    const isHidden = thread && this.filter !== 'all' && thread.resolved !== (this.filter === 'resolved');
    if (isHidden) this.filter = 'all';
    this.app.openPanel('comments');
    if (reveal && thread) this.reveal(thread);
    this.refresh('thread');
  }

  /** Closes a thread if it is the open one. */
  close(id: string): void {
    const talk = this.talk();
    if (talk?.active !== id) return;
    talk.active = null;
    this.refresh();
  }

  reveal(thread: CommentThread): void {
    const { editor } = this.app;
    if (editor) revealPoint(this.app, editor, this.pin(thread));
  }

  setFilter(filter: CommentFilter, mine = this.mine): void {
    this.filter = filter;
    this.mine = mine;
    this.refresh();
  }

  /** Stores the positions of pins on objects that are about to be deleted, so that the pins stay there. */
  keepPlaces(doc: Document, ids: readonly string[]): void {
    const editor = this.app.editors.find(each => each.doc === doc);
    // Exports delete objects of copies that no window shows.
    if (!editor) return;
    const threads = this.threads(editor).filter(({ anchor }) => anchor.node);
    const going = threads.length ? new Set(ids) : null;
    const isGoing = (id: string | undefined): boolean =>
      !!id && (going!.has(id) || isGoing(doc.parentOf(id)?.id));
    const pinned = threads.filter(({ anchor }) => isGoing(anchor.node));
    if (!pinned.length || !this.canModerate(editor)) return;
    const moved = pinned.map(({ id, anchor }): CommentOp => {
      const { x, y } = this.pin({ anchor }, editor) as Point;
      return { t: id, set: { anchor: { ...anchor, x, y } } };
    });
    this.apply(moved, editor);
  }

  /** Redraws the list and the pins. */
  refresh(focus?: CommentPart): void {
    this.wished = focus ?? this.wished;
    this.emit('ui', { focus });
    this.app.editor?.emit('overlay');
  }

  /** Returns the part that should get the focus, and clears it. The panel may open only after the request. */
  takeFocus(): CommentPart | undefined {
    const part = this.wished;
    this.wished = undefined;
    return part;
  }

  private session(editor: Editor | null | undefined) {
    return this.app.collab?.sessionOf(editor) ?? null;
  }

  private talk(): Talk | null {
    const { editor } = this.app;
    return (editor && this.talks.get(editor.doc)) ?? null;
  }

  private talkOf(doc: Document): Talk {
    const talk = this.talks.get(doc) ?? { active: null, draft: null, texts: new Map() };
    this.talks.set(doc, talk);
    return talk;
  }
}
