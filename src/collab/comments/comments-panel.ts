/*
 * Draws the comments of the active document from the state that CommentsController keeps. The
 * controller's 'ui' event, a change of editor, a change in the collaboration and update() all end
 * in draw(), which brings the controls in line with the controller and then places the draft and
 * the thread list. Both elements are kept between draws, so that a field in use survives, and
 * leave() drops them when another document takes their place. Anything the user does goes to the
 * controller or a command, whose events lead back here.
 */
import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import { plainName } from '../../core/live/display-name';
import { accountName } from '../../shell/app/account';
import { isCompactWindow } from '../../shell/app/compact-window';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { announce } from '../../shell/ui/notices/announce';
import { emptyNote, iconButton, selectField } from '../../shell/ui/small-controls';
import { commentComposer } from './comment-composer';
import { type ThreadActions, ThreadList } from './comment-threads';
import type { CommentFilter } from './comments-controller';
import { placeChildren } from './kept-elements';
import { knownNames } from './mentions';
import './comments-panel.css';

/** Lists the threads of the active document and has a field for new ones. */
export class CommentsPanel extends Panel {
  /**
   * Field initializers already need the controller, so it must be on the app before the panel is
   * constructed. installComments sees to that by setting it before it registers the panel.
   */
  private readonly comments = this.app.comments!;
  private readonly add = buildElement(
    'button.btn.small',
    { type: 'button', onclick: () => this.app.commands.run('comments.add') },
    icon('message-square-plus', 14),
    'Add Comment',
  );
  private readonly mode = iconButton(
    'map-pin',
    'Comment mode',
    () => this.app.commands.run('comments.mode'),
    {
      pressed: false,
    },
  );
  private readonly show = selectField(
    'Show',
    [
      { value: 'open', label: 'Open' },
      { value: 'resolved', label: 'Resolved' },
      { value: 'all', label: 'All' },
    ],
    'open',
    value => this.comments.setFilter(value as CommentFilter),
  );
  private readonly mine: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    // setFilter takes both settings, so the current filter is passed along unchanged. The select
    // field above can omit the second one, which defaults to its present value.
    onchange: () => this.comments.setFilter(this.comments.filter, this.mine.checked),
  });
  private readonly bar = buildElement(
    'div.comments-bar',
    this.add,
    this.mode,
    buildElement('span.comments-space'),
    this.show.el,
    buildElement('label.comments-mine', this.mine, 'Mine'),
  );
  private readonly note = buildElement('p.panel-note.comments-note');
  private readonly body = buildElement('div.comments-body');
  private readonly empty = emptyNote('No document open.');
  /** The ids of the expanded threads. */
  private readonly expanded = new Set<string>();
  /**
   * Belongs to one editor. listOf() makes a new one when the active editor is another.
   */
  private list: ThreadList | null = null;
  /**
   * The element of the new thread's form, reused by each draw while the controller has a draft.
   */
  private draft: HTMLElement | null = null;
  /**
   * Made once and outside renderDraft(), so that showPlace() can change the text without
   * rebuilding the field below it.
   */
  private readonly draftPlace = buildElement('p.comment-place');
  private shownDoc: Document | null = null;
  /**
   * What update() compared last. When empty it matches nothing, because canComment() gives a
   * boolean and never undefined, so the next update draws.
   */
  private shownState: readonly unknown[] = [];

  override build(): void {
    this.mode.dataset.tip = 'Comment mode: click the canvas to add a comment';
    this.el.append(this.bar, this.note, this.body, this.empty);
    const { app, comments } = this;
    // An opened thread is marked as expanded even while the panel is hidden, so it appears
    // expanded once the panel is drawn. The wish for focus also waits in the controller until
    // then.
    comments.on('ui', ({ focus }) => {
      if (focus === 'thread' && comments.active) this.expanded.add(comments.active);
      if (this.visible) this.draw();
    });
    const redraw = () => this.visible && this.draw();
    app.on('active-editor', redraw);
    app.own(...(app.collab ? [app.collab.on('change', redraw)] : []));
  }

  override shown(): void {
    super.shown();
    const { collab, editor } = this.app;
    // Loads the members, so that they can be mentioned.
    if (editor && collab?.sessionOf(editor))
      void collab.members(editor).then(
        () => this.visible && this.draw(),
        () => {},
      );
  }

  override hidden(): void {
    super.hidden();
    // Taken now, because another editor may be active by the time the microtask runs.
    const { editor, app } = this;
    // Viewers don't need the panels below, which would cover the drawing on a phone.
    queueMicrotask(() => {
      // Runs after the code that is hiding the panel has finished, so a flyout which that code
      // opens in its place keeps the dock open.
      if (editor?.doc.readOnly && isCompactWindow() && !app.dock.flyoutId) app.setDockOpen(false);
    });
  }

  override forget({ doc }: Editor): void {
    // Closing a document in the background must not clear the list of the one on display.
    if (this.shownDoc === doc) this.leave();
  }

  /** Runs on every change of the document, so it redraws only if something about comments has changed. */
  override update(): void {
    const { editor, comments, app } = this;
    const state = [editor?.doc, editor?.doc.comments, comments.canComment(), app.toolId];
    // Counting in whole minutes makes the first update after a minute has passed redraw the panel,
    // even if no comment has changed.
    const minute = Math.floor(Date.now() / 60_000);
    const now = [...state, comments.canModerate(), minute];
    if (now.every((value, index) => value === this.shownState[index])) return;
    this.draw();
    // Must follow draw(): when the editor has changed, draw() calls leave(), which empties
    // shownState. Set earlier, the new state would be lost and the next update would draw again.
    this.shownState = now;
  }

  private draw(): void {
    const { editor, comments, app } = this;
    for (const part of [this.bar, this.body]) part.hidden = !editor;
    this.empty.hidden = !!editor;
    if (!editor) {
      this.note.hidden = true;
      this.leave();
      return;
    }
    const mayComment = comments.canComment();
    this.add.disabled = this.mode.disabled = !mayComment;
    this.mode.setAttribute('aria-pressed', String(app.toolId === 'comment'));
    // The controller also changes the filter by itself, for example when open() shows a thread
    // that the filter hides, so the controls are set from it on each draw.
    this.show.set(comments.filter);
    this.mine.checked = comments.mine;
    this.tell(mayComment, !!app.collab?.sessionOf(editor));

    // Comes before the lines that set shownDoc and draft, because for a new editor listOf() calls
    // leave(), which clears both.
    const list = this.listOf(editor);
    this.shownDoc = editor.doc;
    const isFilled = list.draw(knownNames(app, editor));
    // An existing form is kept, with its focus and cursor. After a change of document leave() has
    // cleared it, so a new one is built on that document's texts.
    this.draft = comments.draft ? (this.draft ?? this.renderDraft(editor)) : null;
    if (comments.draft) this.showPlace(editor, comments.draft.anchor.node);
    const emptyText = comments.threads().length
      ? 'No comments match this filter.'
      : mayComment
        ? 'No comments yet. Select an object and choose Add Comment, or turn on comment mode and click the canvas.'
        : 'No comments yet.';
    // A plain replacement would take the focused field out of the page. placeChildren() moves the
    // other children around it instead.
    placeChildren(
      this.body,
      this.draft,
      isFilled && list.el,
      !isFilled && !this.draft && emptyNote(emptyText),
    );
    this.focusWished();
  }

  private tell(mayComment: boolean, isShared: boolean): void {
    // The note has three states: a hint for someone who can comment but is neither signed in nor
    // in a shared document, a notice for someone who can only read, and otherwise none. The text
    // is set even when the note ends up hidden.
    const isAlone = mayComment && !isShared && !accountName(this.app);
    this.note.textContent = isAlone
      ? 'Comments are saved with this file. Sign in and share the document to discuss it with others.'
      : 'You can read comments on this document but not add any.';
    this.note.hidden = mayComment && !isAlone;
  }

  private showPlace({ doc }: Editor, id = ''): void {
    // An anchor without an object, or with one that the document no longer has, is described as
    // being on the canvas.
    const node = doc.get(id);
    const place = node ? `On ${plainName(node)}` : 'On the canvas';
    this.draftPlace.replaceChildren(icon('map-pin', 14), place);
  }

  private renderDraft(editor: Editor): HTMLElement {
    const { comments, app } = this;
    // The key 'draft' must stay the same as in CommentsController.open(), which looks up the
    // unsent text under it to decide whether to keep the draft.
    return buildElement(
      'section.comment-draft',
      { 'aria-label': 'New comment' },
      this.draftPlace,
      commentComposer(app, {
        key: 'draft',
        label: 'New comment',
        placeholder: 'Add a comment. Type @ to mention someone.',
        submitLabel: 'Comment',
        store: this.comments.textsOf(editor.doc),
        onSubmit: text => {
          // Blank text gives null, and the form stays as it is. Otherwise addThread() has already
          // caused a draw, but before the new id was known here, so the thread is expanded and
          // drawn a second time.
          const id = comments.addThread(text);
          if (!id) return;
          this.expanded.add(id);
          this.draw();
          announce('Comment added.');
        },
        onCancel: () => comments.cancelDraft(),
      }),
    );
  }

  private listOf(editor: Editor): ThreadList {
    // Compared by editor. The set of expanded ids is handed to every new list, so threads are
    // still expanded when the user returns to a document.
    if (this.list?.editor === editor) return this.list;
    this.leave();
    const actions: ThreadActions = {
      redraw: () => this.draw(),
      confirmDelete: (thread, message) => void this.confirmDelete(thread, message),
    };
    this.list = new ThreadList(this.app, editor, this.comments.textsOf(editor.doc), this.expanded, actions);
    return this.list;
  }

  private async confirmDelete(thread: string, message?: string): Promise<void> {
    const { comments, app } = this;
    const answer = await app.dialogs.confirm({
      title: message ? 'Delete Comment' : 'Delete Discussion',
      message: message
        ? 'Delete this comment? This cannot be undone.'
        : 'Delete this discussion and all its replies? This cannot be undone.',
      okLabel: 'Delete',
      danger: true,
    });
    // Any answer other than true, such as a dismissed dialog, deletes nothing.
    if (answer !== true) return;
    if (message) comments.remove(thread, message);
    else comments.removeThread(thread);
    announce(message ? 'Comment deleted.' : 'Discussion deleted.');
  }

  /** Clears everything that belongs to the shown document. */
  private leave(): void {
    // Unsent texts aren't lost with these elements, as they live in the controller's map for the
    // document.
    this.list = null;
    this.draft = null;
    this.shownDoc = null;
    this.shownState = [];
    this.body.replaceChildren();
  }

  private focusWished(): void {
    // Taking the wish clears it, so later draws don't pull the focus back here.
    const part = this.comments.takeFocus();
    if (!part) return;
    // Code that opens the panel focuses it right afterward, so this waits for that.
    queueMicrotask(() => {
      const field = part === 'draft' ? this.draft?.querySelector('textarea') : this.list?.activeHead;
      field?.focus();
      field?.scrollIntoView({ block: 'nearest' });
    });
  }
}
