import { commonEnds } from '../../base/common-ends';
import { clamp } from '../../base/numbers';
import { isExpectedError } from '../../base/user-error';
import type { Document } from '../../core/document/document';
import { followCaret } from '../../core/document/follow-caret';
import { noteWritten } from '../../core/document/letter-places';
import type { TextNode } from '../../core/document/node';
import type { RunOverrides } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';
import { applyMatrix, invertMatrix } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import { shownText } from '../../core/live/shown-copies';
import { plainLines } from '../../editing/operations/clipboard-hooks';
import { changeInStep } from '../../editing/operations/held-step';
import { caretAtPoint, caretGeometry, charIndexAtX, lineIndexOfChar } from '../../engines/type/layout/caret';
import { cleanText } from '../../engines/type/layout/characters';
import { clusterEndAfter, lastTypedStart } from '../../engines/type/layout/clusters';
import { storyEditLayout } from '../../engines/type/layout/layout';
import type { TextLayout, TextLine } from '../../engines/type/layout/layout-types';
import { paragraphIndexAt, paragraphRanges, replacedRange } from '../../engines/type/layout/paragraphs';
import { changesText, replaceText, type TextPatch } from '../../engines/type/layout/restyle-text';
import { styleAt, typedOverrides } from '../../engines/type/layout/styled-ranges';
import { smartQuote } from '../../engines/type/layout/type-options';
import { wordEndAfter, wordRangeAt, wordStartBefore } from '../../engines/type/layout/words';
import { type RaisedPart, withRaisedParts } from '../../io/clipboard/raised-parts';
import type { App } from '../../shell/app/app';
import { storyFrames, storyHead } from '../stories/story-frames';
import { tellDeletedText } from './deleted-text';
import { drawSession } from './draw-session';
import { endEditing } from './end-editing';
import { type FieldChange, FieldText } from './field-text';
import { handleTypeKey, type KeyActions } from './key-map';
import { revealCaret } from './reveal-caret';
import {
  copyRange,
  pasteFromSystem,
  pasteText,
  rememberRichClip,
  tellWordless,
  textClipboardText,
} from './text-clipboard';
import { ensureTypeInput } from './type-input';

const BLINK_MS = 530;

/** Edit requests of the browser other than plain text. */
const INPUT_EDITS: Readonly<Record<string, (session: TypeSession) => void>> = {
  insertLineBreak: session => session.insert('\n'),
  insertParagraph: session => session.insert('\n'),
  deleteContentBackward: session => session.deleteBackward(),
  deleteContentForward: session => session.deleteForward(),
  deleteWordBackward: session => session.deleteBackward('word'),
  deleteWordForward: session => session.deleteForward('word'),
  historyUndo: session => session.undo(),
  historyRedo: session => session.undo(true),
};

let sessions = 0;

/** A range of text in UTF-16 units. */
export interface TextRange {
  start: number;
  end: number;
}

/**
 * The state of editing a text: caret, selected range, style of the next character, and undo steps.
 * `Editor.textEdit` tells other features about it. The type tools start and end sessions.
 */
export class TypeSession {
  readonly app: App;
  readonly editor: Editor;
  readonly doc: Document;
  /** The first frame of a thread. It may change if undo adds another frame before it. */
  id: string;
  readonly input: HTMLTextAreaElement;
  caret: number;
  /** The other end of the range. Equals `caret` if nothing is selected. */
  anchor: number;
  /**
   * At a line break, whether the caret is shown at the end of the line instead of at the start of the next
   * one.
   */
  endsLine = false;
  /** Attributes chosen at the caret for the next typed text. */
  pending: RunOverrides | null = null;
  /** Position along the line that the up and down keys return to. */
  goalU: number | null = null;
  /** The range that the input method is composing, with its active clause. */
  composing: (TextRange & { clause: TextRange }) | null = null;
  /** The new text, if the click that created it may only have been meant to end editing another one. */
  unasked: TextNode | null = null;
  blinkOn = true;
  ended = false;

  /** Separates the undo steps of this session from earlier ones for the same text. */
  private readonly session = ++sessions;
  /** Number of the current series of edits. Edits in a series share an undo step. */
  private burst = 0;
  private lastKind: 'typing' | 'delete' | null = null;
  private readonly field: FieldText;
  /** The text to which caret and range refer, and the ids of its frames. */
  private known: TextNode | null = null;
  private knownFrames: readonly string[] = [];
  private blinkTimer: ReturnType<typeof setInterval> | undefined;
  private readonly prefersReducedMotion = window.matchMedia('(prefers-reduced-motion: reduce)');
  private readonly unsubscribe: (() => void)[];

  constructor(
    app: App,
    editor: Editor,
    id: string,
    { caret = 0, anchor = caret }: { caret?: number; anchor?: number } = {},
  ) {
    this.app = app;
    this.editor = editor;
    this.doc = editor.doc;
    this.id = id;
    this.caret = caret;
    this.anchor = anchor;
    this.input = ensureTypeInput(app);
    this.field = new FieldText(this.input);
    this.unsubscribe = [
      this.doc.on('change', ({ commit, remote }) => {
        if (remote) this.followTypingOfOthers();
        this.onDocumentChange(commit);
        if (remote && this.ended) tellDeletedText(app, this.known?.text ?? '');
        this.remember();
      }),
      editor.on('view', () => this.placeInput()),
    ];
    this.remember();
    editor.textEdit = { id, caret, anchor };
    editor.select([id]);
    this.sync();
  }

  get node(): TextNode | null {
    const node = this.doc.get(this.id);
    return node?.type === 'text' ? node : null;
  }

  /** The layout of the text. For a thread, it has the lines of all frames in coordinates of the first one. */
  get layout(): TextLayout | null {
    return this.node && storyEditLayout(this.node);
  }

  /** The frame with the caret. */
  get frameId(): string {
    return this.layout?.frames?.[this.line?.frame ?? 0]?.id ?? this.id;
  }

  get range(): TextRange {
    const { caret, anchor } = this;
    return { start: Math.min(caret, anchor), end: Math.max(caret, anchor) };
  }

  get selectedText(): string {
    return this.node?.text.slice(this.range.start, this.range.end) ?? '';
  }

  focus(): void {
    this.input.focus({ preventScroll: true });
    this.fillField();
  }

  /** Updates the field, unless an input method is using it. */
  private fillField(): void {
    if (!this.composing) this.field.show(this.node?.text ?? '', this.range, this.caret < this.anchor);
  }

  /**
   * Updates everything that depends on the caret or text. Also clears the attributes chosen at the caret,
   * unless `keepPending` is set.
   */
  sync({ keepPending = false } = {}): void {
    if (this.ended) return;
    const length = this.node?.text.length ?? 0;
    this.caret = clamp(this.caret, 0, length);
    this.anchor = clamp(this.anchor, 0, length);
    if (!keepPending) this.pending = null;
    this.editor.textEdit = { id: this.id, caret: this.caret, anchor: this.anchor };
    this.restartBlink();
    this.placeInput();
    this.fillField();
    this.editor.emit('overlay');
    this.app.dock?.update();
    this.app.emit('text-selection', this);
  }

  /** Call this after changing the edited text. */
  changed(): void {
    this.sync({ keepPending: true });
  }

  setPending(attributes: RunOverrides | null): void {
    this.pending = attributes;
    this.app.dock?.update();
  }

  /** Returns the overrides for text typed over [start, end), or undefined for its default style. */
  private insertOverrides(node: TextNode, start: number, end: number): RunOverrides | undefined {
    return this.pending ? { ...typedOverrides(node, start, end), ...this.pending } : undefined;
  }

  /**
   * Changes the text in one undo step. `replaced` is the range that was replaced by typing. Returns false and
   * shows a message if the document is view-only.
   */
  edit(label: string, patch: TextPatch, coalesce: string | null = null, replaced?: TextRange): boolean {
    const { node } = this;
    if (node && !changesText(node, patch)) return true;
    const update = () => {
      const now = this.doc.update(this.id, patch);
      if (node && now && replaced) noteWritten(node, now, replaced);
    };
    return this.change(label, update, coalesce);
  }

  /** Does the same for changes that affect more than the text. */
  change(label: string, change: () => unknown, coalesce: string | null = null): boolean {
    try {
      changeInStep(this.doc, label, coalesce, change);
      return true;
    } catch (error) {
      if (!isExpectedError(error)) throw error;
      this.app.notify((error as Error).message, { error: true });
      return false;
    }
  }

  /** Replaces the selected range. */
  insert(given: string, kind: 'typing' | 'paste' = 'typing', raised: readonly RaisedPart[] = []): void {
    const { node } = this;
    if (!node) return;
    const typing = kind === 'typing';
    let text = cleanText(given);
    const range = replacedRange(node.text, this.range, text);
    if (typing) {
      text = smartQuote(this.doc.root, node.text, range.start, text);
      this.continueBurst('typing');
    } else this.endBurst();
    const overrides = this.insertOverrides(node, range.start, range.end);
    const patch = replaceText(node, range.start, range.end, text, overrides);
    const level = { ...node, ...patch };
    if (raised.length) patch.runs = withRaisedParts(level, raised, range.start);
    if (!this.edit(typing ? 'Typing' : 'Paste', patch, typing ? this.burstKey : null, range)) return;
    this.collapseTo(range.start + text.length);
    this.sync({ keepPending: typing });
    // Text after pasted superscript returns to the normal position.
    if (raised.length) this.setPending({ position: styleAt(level, range.start).position });
  }

  deleteRange(start: number, end: number): void {
    const { node } = this;
    if (!node || end <= start) return;
    this.continueBurst('delete');
    if (!this.edit('Clear', replaceText(node, start, end), this.burstKey, { start, end })) return;
    this.collapseTo(start);
    this.sync();
    // The last line is now empty, so its style has to be kept for the next typed text.
    if (start && end === node.text.length && node.text[start - 1] === '\n')
      this.setPending(typedOverrides(node, start, end));
  }

  deleteBackward(kind: 'char' | 'word' | 'line' = 'char'): void {
    const { node, range, caret } = this;
    if (range.end > range.start) this.deleteRange(range.start, range.end);
    if (range.end > range.start || !node || caret === 0) return;
    const before = lastTypedStart(node.text, caret);
    const start =
      kind === 'word' ? wordStartBefore(node.text, caret) : kind === 'line' ? this.lineStart : before;
    this.deleteRange(Math.min(start, before), caret);
  }

  deleteForward(kind: 'char' | 'word' = 'char'): void {
    const { node, range, caret } = this;
    if (range.end > range.start) this.deleteRange(range.start, range.end);
    if (range.end > range.start || !node || caret >= node.text.length) return;
    const after = clusterEndAfter(node.text, caret);
    this.deleteRange(caret, kind === 'word' ? Math.max(after, wordEndAfter(node.text, caret)) : after);
  }

  /** The line with the caret. */
  private get line(): TextLine | undefined {
    const { layout } = this;
    return layout?.lines[lineIndexOfChar(layout, this.caret, this.endsLine)];
  }

  private get lineStart(): number {
    return this.line?.start ?? 0;
  }

  /** Whether the paragraph with the caret runs from right to left. */
  get runsFromRight(): boolean {
    return !!this.line?.rtl;
  }

  /** The last caret offset in the current line. In a wrapped line, it is before the final space. */
  private get lineEnd(): number {
    const { layout } = this;
    const index = layout ? lineIndexOfChar(layout, this.caret, this.endsLine) : -1;
    const line = layout?.lines[index];
    if (!line) return 0;
    const wraps = layout.lines[index + 1]?.start === line.end && line.end > line.start;
    return wraps && line.contentEnd < line.end ? Math.max(line.start, line.end - 1) : line.end;
  }

  /** Moves the caret. With `extend`, the other end of the range stays. */
  move(offset: number, extend = false): void {
    this.setSelection(extend ? this.anchor : offset, offset);
  }

  /** Moves the caret to the start or end of its line. */
  moveToLineEdge(edge: 'start' | 'end', extend = false): void {
    const offset = edge === 'start' ? this.lineStart : this.lineEnd;
    this.setSelection(extend ? this.anchor : offset, offset, { endsLine: edge === 'end' });
  }

  /** Moves the caret to the position nearest to a point in the document. */
  moveToPoint({ x, y }: Point, extend = false): void {
    const { offset, ends } = this.caretAt(x, y);
    this.setSelection(extend ? this.anchor : offset, offset, { endsLine: ends });
  }

  /** Moves the caret one line up (-1) or down (1). It keeps its horizontal position across shorter lines. */
  moveVertical(direction: 1 | -1, extend = false): void {
    const { layout } = this;
    if (!layout?.lines.length) return;
    const at = caretGeometry(layout, this.caret, this.endsLine);
    const line = layout.lines[at.line + direction];
    this.goalU ??= at.u;
    // In another column, the caret keeps its distance from the column's edge.
    if (line) this.goalU += cellStart(layout, line) - cellStart(layout, layout.lines[at.line]);
    const past = direction < 0 ? 0 : (this.node?.text.length ?? 0);
    const offset = line ? charIndexAtX(layout, at.line + direction, this.goalU) : past;
    const endsLine = !!line && offset > line.start;
    this.setSelection(extend ? this.anchor : offset, offset, { keepGoal: true, endsLine });
  }

  setSelection(anchor: number, caret: number, { keepGoal = false, endsLine = false } = {}): void {
    const length = this.node?.text.length ?? 0;
    this.anchor = clamp(anchor, 0, length);
    this.caret = clamp(caret, 0, length);
    this.endsLine = endsLine;
    if (!keepGoal) this.goalU = null;
    this.endBurst();
    this.sync();
  }

  selectAll(): void {
    this.setSelection(0, this.node?.text.length ?? 0);
  }

  selectWord(offset: number): void {
    const { start, end } = wordRangeAt(this.node?.text ?? '', offset);
    this.setSelection(start, end);
  }

  /** Selects a paragraph, including the line feed at its end. */
  selectParagraph(offset: number): void {
    const text = this.node?.text ?? '';
    const { start, end } = paragraphRanges(text)[paragraphIndexAt(text, offset)];
    this.setSelection(start, Math.min(text.length, end + 1));
  }

  /** Returns the offset whose caret is nearest to a point in the document. */
  indexAt(x: number, y: number): number {
    return this.caretAt(x, y).offset;
  }

  private caretAt(x: number, y: number): { offset: number; ends: boolean } {
    const { node, layout } = this;
    if (!node || !layout) return { offset: 0, ends: false };
    const at = applyMatrix(invertMatrix(shownText(this.doc, node).transform), x, y);
    return caretAtPoint(layout, at.x, at.y);
  }

  /** Undoes or redoes a step of the document, and moves the caret to the changed text. */
  undo(redo = false): void {
    const before = this.node?.text ?? '';
    if (redo) this.doc.redo();
    else this.doc.undo();
    this.endBurst();
    const { node } = this;
    if (!node || this.ended) return;
    if (node.text !== before) {
      const { start, end } = changedStretch(before, node.text);
      this.anchor = start;
      this.caret = end;
      this.goalU = null;
    }
    this.sync();
    if (!this.editor.selection.has(this.id)) this.editor.select([this.id]);
    revealCaret(this);
  }

  onBeforeInput(event: InputEvent): void {
    if (event.isComposing || this.composing) return;
    const { inputType, data } = event;
    const edit = Object.hasOwn(INPUT_EDITS, inputType) ? INPUT_EDITS[inputType] : null;
    // Other input changes the field first, and `onInput` reads it from there.
    if (!event.cancelable || !(edit || (inputType === 'insertText' && data))) return;
    event.preventDefault();
    if (edit) edit(this);
    else this.insert(data!);
    revealCaret(this);
  }

  onInput({ data }: Pick<InputEvent, 'data'>): void {
    const change = this.field.takeChange();
    if (this.composing) {
      this.compose(change, data ?? '');
    } else if (change) {
      this.anchor = change.start;
      this.caret = change.end;
      this.insert(change.text);
    }
    revealCaret(this);
  }

  /** Prepares for composed text, which replaces the selected range. All of it is one undo step. */
  onCompositionStart(): void {
    const { node } = this;
    if (!node) return;
    const { start, end } = replacedRange(node.text, this.range, '');
    this.burst++;
    // Composed text gets the style of the text that it replaces.
    if (end > start) this.pending = { ...styleAt(node, start), altGlyph: null, ...this.pending };
    this.composing = { start, end: start, clause: { start, end: start } };
  }

  onCompositionEnd(): void {
    const change = this.field.takeChange();
    if (change) this.compose(change, change.text);
    if (!this.composing) return;
    this.composing = null;
    this.lastKind = 'typing';
    this.sync();
  }

  onCopy(event: ClipboardEvent, cut: boolean): void {
    event.preventDefault();
    const { node, range, selectedText } = this;
    if (!node || !selectedText) return;
    event.clipboardData?.setData('text/plain', plainLines(selectedText));
    rememberRichClip(this);
    if (!cut) return;
    this.endBurst();
    if (!this.edit('Cut', replaceText(node, range.start, range.end), null, range)) return;
    this.collapseTo(range.start);
    this.sync();
  }

  onPaste(event: ClipboardEvent): void {
    event.preventDefault();
    const [words = '', html = ''] = ['text/plain', 'text/html'].map(type =>
      event.clipboardData?.getData(type),
    );
    const text = textClipboardText(words, html);
    if (text) pasteText(this, text, { html });
    else tellWordless(this);
  }

  /** Copies or cuts when the browser's own clipboard events aren't available. */
  clipboardCopy(cut = false): Promise<void> {
    return copyRange(this, cut);
  }

  clipboardPaste(options?: { plain?: boolean }): Promise<void> {
    return pasteFromSystem(this, options);
  }

  /** Handles a key. Returns whether it was used. Otherwise it becomes a shortcut or text in the field. */
  handleKey(event: KeyboardEvent, actions: KeyActions): boolean {
    return handleTypeKey(this, event, actions);
  }

  drawOverlay(context: CanvasRenderingContext2D, editor: Editor): void {
    if (!this.ended && editor === this.editor) drawSession(context, this);
  }

  /** Only for `endEditing`, which also removes the session from `App.typeSession`. */
  end(): void {
    this.ended = true;
    clearInterval(this.blinkTimer);
    for (const end of this.unsubscribe) end();
    this.input.value = '';
    if (document.activeElement === this.input) this.app.canvasHost.focus({ preventScroll: true });
    if (this.editor.textEdit?.id === this.id) this.editor.textEdit = null;
    this.editor.emit('overlay');
    this.app.dock?.update();
  }

  /** Moves the caret after an edit, and forgets its previous horizontal position. */
  collapseTo(offset: number): void {
    this.caret = offset;
    this.anchor = offset;
    this.endsLine = false;
    this.goalU = null;
  }

  /** Starts a new undo step with the next edit. */
  endBurst(): void {
    this.burst++;
    this.lastKind = null;
  }

  private continueBurst(kind: 'typing' | 'delete'): void {
    if (kind !== this.lastKind) this.burst++;
    this.lastKind = kind;
  }

  private get burstKey(): string {
    return `type:${this.session}:${this.id}:${this.burst}`;
  }

  /** Applies a change by the input method. `data` is all of the composed text. */
  private compose(change: FieldChange | null, data: string): void {
    const { node, composing } = this;
    if (!node || !composing) return;
    if (change) {
      const { start, end, text } = change;
      const patch = replaceText(node, start, end, text, this.insertOverrides(node, start, end));
      if (!this.edit('Typing', patch, this.burstKey, change)) {
        this.composing = null;
        this.changed();
        return;
      }
    }
    this.composing = this.field.composed(data, composing.start);
    this.collapseTo(this.composing.clause.end);
    this.changed();
  }

  /** Shows the caret and restarts its blinking, unless the user prefers reduced motion. */
  private restartBlink(): void {
    clearInterval(this.blinkTimer);
    this.blinkOn = true;
    if (this.prefersReducedMotion.matches) return;
    this.blinkTimer = setInterval(() => {
      this.blinkOn = !this.blinkOn;
      this.editor.emit('overlay');
    }, BLINK_MS);
  }

  /** Moves the field to the caret, where input methods show their windows. */
  private placeInput(): void {
    const { node, layout, input } = this;
    if (!node || !layout) return;
    const { view } = this.editor;
    const caret = caretGeometry(layout, this.caret, this.endsLine);
    const inDocument = applyMatrix(shownText(this.doc, node).transform, caret.x, caret.y);
    const { x, y } = view.toScreen(inDocument.x, inDocument.y);
    input.style.left = `${Math.round(clamp(x, 0, Math.max(0, view.width - 2)))}px`;
    input.style.top = `${Math.round(clamp(y - 16, 0, Math.max(0, view.height - 20)))}px`;
  }

  private remember(): void {
    this.known = this.node;
    this.knownFrames = storyFrames(this.doc, this.known).map(({ id }) => id);
  }

  /** Keeps caret and range at their letters when a collaborator edits the text. */
  private followTypingOfOthers(): void {
    // If the first frames were deleted, the story continues in the next one.
    const frame = this.doc.get(this.knownFrames.find(id => this.doc.get(id)) ?? this.id);
    if (frame?.type === 'text') this.id = storyHead(this.doc, frame).id;
    const { known: before, node } = this;
    if (!node || !before || node.text === before.text) return;
    const { caret, anchor } = this;
    const follow = (place: number, other: number) =>
      followCaret(before, node, place, place < other ? 'start' : place > other ? 'end' : undefined);
    this.caret = follow(caret, anchor);
    this.anchor = follow(anchor, caret);
    this.changed();
  }

  private onDocumentChange(settled = false): void {
    if (this.ended) return;
    const head = settled && storyHead(this.doc, this.node);
    if (head && head.id !== this.id) {
      this.id = head.id;
      this.changed();
    }
    const { node } = this;
    if (!node) endEditing(this.app);
    else if (this.range.end > node.text.length) this.sync();
    else {
      this.placeInput();
      if (settled) this.fillField();
    }
  }
}

/** Returns where the column or frame with this line starts. */
function cellStart({ cells = [], frameLayouts }: TextLayout, { cell }: TextLine): number {
  const all = frameLayouts ? frameLayouts.flatMap(frame => frame.cells ?? []) : cells;
  return (cell !== undefined && all[cell]?.x) || 0;
}

/** Returns the range in which the second text differs from the first. */
function changedStretch(before: string, now: string): TextRange {
  const [start, same] = commonEnds(before, now);
  return { start, end: now.length - same };
}
