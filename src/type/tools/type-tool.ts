import type { Node, PathNode, TextNode } from '../../core/document/node';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { applyMatrix, invertMatrix } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import { liveGeneratorOf } from '../../core/live/live-kinds';
import { shownText } from '../../core/live/shown-copies';
import type { OverlayPainter } from '../../core/render/canvas-hooks';
import { reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { hitTestDocument, lettersOnPath } from '../../editing/gestures/hit-test';
import { placeAbove } from '../../editing/gestures/placement';
import { loadStyleFace } from '../../engines/type/fonts/load-fonts';
import { hitLetters, hitTestText } from '../../engines/type/layout/caret';
import { layoutText } from '../../engines/type/layout/layout';
import { selectedEditablePaths } from '../../tools/drawing/anchor-editing';
import { ensureTypeDefaults, selectedTextNodes } from '../attributes/type-targets';
import { fitsItsFrame, placeholderToFit } from '../commands/placeholder-text';
import { beginEditing } from '../editing/begin-editing';
import { endEditing } from '../editing/end-editing';
import { keyActions } from '../editing/key-actions';
import type { KeyActions } from '../editing/key-map';
import type { TypeSession } from '../editing/type-session';
import { storyFrames } from '../stories/story-frames';
import { frameFromPath, newTextNode, typeAlongPath } from './new-type';
import { AREA_TYPE_CURSOR, PATH_TYPE_CURSOR, TYPE_CURSOR, VERTICAL_TYPE_CURSOR } from './type-cursors';
import { createType, selectText, slideAlongPath, startBracket } from './type-gestures';

/** Maximum time and distance between clicks that count together. Two select a word, three a paragraph. */
const MULTI_CLICK_MS = 450;
const MULTI_CLICK_PX = 6;

/** What a click creates: any type, type inside a path, or type on a path. */
export type TypeMode = 'type' | 'area' | 'path';

/** Creates and edits texts. */
export class TypeTool extends GestureTool {
  static readonly vertical: boolean = false;
  static readonly mode: TypeMode = 'type';

  private clicks = { time: Number.NEGATIVE_INFINITY, x: 0, y: 0, count: 0 };

  get vertical(): boolean {
    return (this.constructor as typeof TypeTool).vertical;
  }

  get mode(): TypeMode {
    return (this.constructor as typeof TypeTool).mode;
  }

  get session(): TypeSession | null {
    return this.app.typeSession ?? null;
  }

  override activate(): void {
    // Fitting placeholder text requires the font.
    void loadStyleFace(ensureTypeDefaults(this.app).char);
    this.setCursor(this.vertical ? VERTICAL_TYPE_CURSOR : TYPE_CURSOR);
    this.status();
  }

  override deactivate(): void {
    this.commit();
  }

  override commit(): void {
    this.cancel();
    this.endEditing();
  }

  /** Starts editing a text, with the caret at the point or at the end. Returns null if the text is locked. */
  override editText(
    id: string,
    point?: Pick<ToolEvent, 'x' | 'y'> | null,
    { selectAll = false } = {},
  ): TypeSession | null {
    const { editor, app, session: open } = this;
    const session = editor && beginEditing(app, editor, id);
    if (!session || session === open) return session;
    const { length } = session.node!.text;
    const offset = point ? session.indexAt(point.x, point.y) : length;
    if (selectAll) session.selectAll();
    else session.setSelection(offset, offset);
    return session;
  }

  endEditing(options?: { select: boolean }): void {
    endEditing(this.app, options);
  }

  /** Ends text editing, then activates the selection tool and selects the text. */
  exitToSelection(): void {
    const { session, app } = this;
    const frame = session?.frameId;
    this.endEditing();
    app.setTool(app.lastSelectionTool || 'selection');
    if (frame && session?.node) session.editor.select([frame]);
  }

  newTextNode(x: number, y: number, extra: Partial<TextNode> = {}): TextNode {
    return newTextNode(this.app, this.vertical, x, y, extra);
  }

  /** Inserts new type and starts editing it. Replaces `path` if it is given. */
  createAndEdit(node: TextNode, path?: PathNode): TypeSession | null {
    const { editor } = this;
    if (!editor) return null;
    if (!this.mayDraw(editor)) return null;
    const text = this.app.prefs.get('typePlaceholder') ? { ...node, text: placeholderToFit(node) } : node;
    const label = { area: 'Area Type', path: 'Type on a Path', point: 'Type' }[node.kind];
    const { doc } = editor;
    const insert = () => {
      const place = path && placeAbove(doc, path.id, new Set([path.id]));
      if (!path || !place) return editor.insertDrawn(text);
      doc.insert(text, place.parentId, place.index);
      doc.remove(path.id);
      return text.id;
    };
    const id = this.beginChange(() => doc.transact(label, insert, { coalesce: `new ${node.id}` }));
    return id ? this.editText(id, null, { selectAll: true }) : null;
  }

  areaFromPath(path: PathNode): void {
    const frame = frameFromPath(path, this.vertical);
    this.createAndEdit(this.newTextNode(frame.x, frame.y, frame), path);
  }

  pathTypeFrom(path: PathNode): void {
    const [{ x, y }] = path.anchors;
    this.createAndEdit(this.newTextNode(x, y, typeAlongPath(path)), path);
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const count = this.countClick(event);
    const sliding = this.bracketAt(event);
    if (sliding) {
      const tx = this.beginChange(() => editor.doc.begin('Move Type on a Path'));
      this.drag = tx && slideAlongPath(editor, sliding.id, tx);
      return;
    }
    const inside = this.insideEdited(event);
    if (!inside && this.askForTextAt(event)) return;
    const text = inside ? null : (this.textAt(event) ?? this.openTextAt(event));
    const session = inside ? this.session : text && this.editText(text.id, event);
    if (!session) {
      // Ending is delayed until the click or drag, so that a two-finger zoom doesn't end text editing.
      const leaveText = () => this.endEditing({ select: false });
      this.drag = createType(editor, event, {
        click: () => {
          const leaves = !!this.session;
          leaveText();
          const made = this.createAt(event);
          // The click may only have been meant to end editing.
          if (leaves && made?.node?.kind === 'point') made.unasked = made.node;
        },
        drag: ({ x, y, w, h }) => {
          leaveText();
          this.createAndEdit(this.newTextNode(x, y, { kind: 'area', width: w, height: h }));
        },
      });
      return;
    }
    if (inside) placeCaret(session, event, count);
    session.focus();
    if (count === 1 || !inside) this.drag = selectText(session);
  }

  /** A double click selects a word. Another click soon after it selects the paragraph. */
  override onDoubleClick(event: ToolEvent): void {
    this.countClick(event);
    this.clicks.count = 2;
    const text = this.insideEdited(event) ? null : this.textAt(event);
    const session = text ? this.editText(text.id, event) : this.session;
    if (!session || (!text && !this.insideEdited(event))) {
      this.onPointerDown(event);
      return;
    }
    session.selectWord(session.indexAt(event.x, event.y));
    session.focus();
  }

  override onHover(event: ToolEvent): void {
    this.setCursor(this.cursorAt(event));
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (super.onKeyDown(event)) return true;
    return this.session?.handleKey(event, this.keyActions()) ?? this.beginByKey(event);
  }

  keyActions(): KeyActions {
    return keyActions(this.app, () => this.exitToSelection());
  }

  override drawOverlay(...overlay: Parameters<OverlayPainter>): void {
    const [context, editor] = overlay;
    this.session?.drawOverlay(context, editor);
    super.drawOverlay(...overlay);
  }

  override async openOptions(): Promise<void> {
    const { app } = this;
    const values = await app.dialogs.form<{ placeholder: boolean }>({
      title: 'Type Options',
      fields: [
        {
          key: 'placeholder',
          type: 'checkbox',
          label: 'Fill New Type Objects With Placeholder Text',
          value: app.prefs.get('typePlaceholder'),
        },
      ],
    });
    if (values) app.prefs.set('typePlaceholder', values.placeholder);
  }

  /** Returns the topmost path at the pointer. With `edgeOnly`, only its outline counts. */
  pathAt(event: ToolEvent, { closedOnly = false, edgeOnly = true } = {}): PathNode | null {
    const fits = (node: Node) =>
      node.type === 'path' && node.anchors.length > 1 && (node.closed || !closedOnly);
    const path = this.hit(event, 4, fits, edgeOnly) as PathNode | null;
    // Ignores outlines that are covered by other artwork, and paths that are too small for text.
    const means = !path || this.mode !== 'type' || (!this.isCovered(path, event) && this.takesType(path));
    return means ? path : null;
  }

  /**
   * Whether a path has space for a letter inside or a number along it. Text on small dots or ticks would be
   * invisible.
   */
  private takesType(path: PathNode): boolean {
    const [{ x, y }] = path.anchors;
    const place = path.closed
      ? { ...frameFromPath(path, this.vertical), text: 'x' }
      : { ...typeAlongPath(path), text: '0000' };
    return fitsItsFrame(this.newTextNode(x, y, place));
  }

  /** Whether other artwork covers an outline at the pointer. */
  private isCovered({ id }: PathNode, { x, y }: ToolEvent): boolean {
    const { doc, selection, viewOptions } = this.editor!;
    if (viewOptions.mode === 'outline' || selection.has(id)) return false;
    const top = hitTestDocument(doc, x, y, 0, { fillOnly: true });
    return !!top && top.id !== id && doc.sortByPaintOrder([id, top.id])[1] === top.id;
  }

  textAt(event: ToolEvent): TextNode | null {
    return this.hit(event, 3, node => node.type === 'text') as TextNode | null;
  }

  /** Returns an object at the pointer that distorts text, such as an envelope. */
  private bentTextAt(event: ToolEvent): Node | null {
    return this.hit(event, 3, node => !!liveGeneratorOf(node)?.ownSpace && !!this.firstTextIn(node));
  }

  private firstTextIn({ id }: Node): TextNode | undefined {
    return this.editor!.doc.descendants(id).find(node => node.type === 'text');
  }

  /** Enters an object that distorts the text at the pointer, so that it can be edited. Returns the text. */
  private openTextAt(event: ToolEvent): TextNode | null {
    const around = this.bentTextAt(event);
    const text = around && this.firstTextIn(around);
    if (!text) return null;
    void this.app.commands.run('object.isolate', { id: around.id });
    return this.textAt(event) ?? text;
  }

  /**
   * Opens a dialog for a distorted text that can't be edited in place. Returns whether there is one at the
   * pointer.
   */
  private askForTextAt(event: ToolEvent): boolean {
    const around = this.textAt(event) ? null : this.bentTextAt(event);
    const command = liveGeneratorOf(around)?.textCommand;
    if (!around || !command) return false;
    this.endEditing({ select: false });
    this.editor!.select([around.id]);
    // Waits for the end of the press, which would otherwise take the focus from the dialog.
    this.drag = { move() {}, cancel() {}, end: () => void this.app.commands.run(command) };
    return true;
  }

  /** Whether the pointer is on a frame of the edited story, and not on the letters of another text. */
  insideEdited(event: ToolEvent): boolean {
    const { session } = this;
    if (!session || session.editor !== this.editor) return false;
    const { doc, editor } = session;
    const tolerance = hitTolerance(editor, reachOf(event, 6));
    const filter = ({ id, type }: Node) => type === 'text' && editor.inIsolation(id);
    return storyFrames(doc, session.node).some(frame => {
      const { transform } = shownText(doc, frame);
      const { x, y } = applyMatrix(invertMatrix(transform), event.x, event.y);
      const scale = Math.max(1e-6, Math.hypot(transform[0], transform[1]));
      const layout = layoutText(frame);
      if (hitLetters(layout, x, y, tolerance / scale)) return true;
      if (!hitTestText(layout, x, y, tolerance / scale)) return false;
      return !lettersOnPath(doc, frame, event.x, event.y, tolerance / 2, { filter });
    });
  }

  /** Returns the selected type on a path whose start bracket is at the pointer. */
  bracketAt(event: ToolEvent): TextNode | null {
    const { editor } = this;
    if (!editor) return null;
    for (const id of editor.selection) {
      const node = editor.doc.get(id);
      const at = node?.type === 'text' && startBracket(node);
      if (!at) continue;
      const { x, y } = editor.view.toScreen(at.x, at.y);
      if (Math.hypot(x - event.sx, y - event.sy) < reachOf(event, 7)) return node;
    }
    return null;
  }

  /**
   * Handles Enter on the canvas. Edits the selected text or creates a new one: on or inside the selected path
   * if the tool is made for that, else in the center of the view.
   */
  private beginByKey(event: KeyboardEvent): boolean {
    const { editor } = this;
    if (!editor || !this.isEnterOnCanvas(event)) return false;
    const [text] = selectedTextNodes(editor);
    const { mode } = this;
    const isFor = ({ anchors, closed }: PathNode) => anchors.length > 1 && (closed || mode === 'path');
    const path = mode === 'type' ? undefined : selectedEditablePaths(editor).find(isFor);
    const { x, y } = editor.view.center;
    if (text) this.editText(text.id);
    else if (path && mode === 'path') this.pathTypeFrom(path);
    else if (path) this.areaFromPath(path);
    else this.createAndEdit(this.newTextNode(x, y));
    return true;
  }

  /**
   * Creates the text for a click: in a shape, along a path or at the point. Notifies the user if the tool
   * needs a path.
   */
  private createAt(event: ToolEvent): TypeSession | null {
    const { mode } = this;
    const shape =
      mode !== 'path' ? this.pathAt(event, { closedOnly: true, edgeOnly: mode === 'type' }) : null;
    const path = !shape && mode !== 'area' ? this.pathAt(event) : null;
    if (shape) this.areaFromPath(shape);
    else if (path) this.pathTypeFrom(path);
    else if (mode === 'type') return this.createAndEdit(this.newTextNode(event.x, event.y));
    else if (mode === 'area') this.app.notify('To use the Area Type tool, click a closed path.');
    else this.app.notify('To use the Type on a Path tool, click a path.');
    return null;
  }

  private cursorAt(event: ToolEvent): string {
    const { mode, vertical } = this;
    if (this.bracketAt(event)) return 'ew-resize';
    if (this.insideEdited(event) || this.textAt(event) || this.bentTextAt(event))
      return vertical ? 'vertical-text' : 'text';
    const path = this.pathAt(event, { closedOnly: mode === 'area', edgeOnly: mode !== 'area' });
    if (path)
      return mode === 'area' || (mode === 'type' && path.closed) ? AREA_TYPE_CURSOR : PATH_TYPE_CURSOR;
    if (vertical) return VERTICAL_TYPE_CURSOR;
    return { type: TYPE_CURSOR, area: AREA_TYPE_CURSOR, path: PATH_TYPE_CURSOR }[mode];
  }

  private hit(event: ToolEvent, pixels: number, fits: (node: Node) => boolean, outline = false): Node | null {
    const { editor } = this;
    if (!editor) return null;
    return hitTestDocument(editor.doc, event.x, event.y, hitTolerance(editor, reachOf(event, pixels)), {
      outline,
      filter: node => fits(node) && editor.inIsolation(node.id),
    });
  }

  private countClick({ native, sx, sy }: ToolEvent): number {
    const { time, x, y, count } = this.clicks;
    const continues = native.timeStamp - time < MULTI_CLICK_MS && Math.hypot(sx - x, sy - y) < MULTI_CLICK_PX;
    this.clicks = { time: native.timeStamp, x: sx, y: sy, count: continues ? count + 1 : 1 };
    return this.clicks.count;
  }
}

/**
 * Handles a click: one moves the caret or extends the range with Shift, two select a word, and three a
 * paragraph.
 */
function placeCaret(session: TypeSession, at: Point & { shift: boolean }, count: number): void {
  if (count >= 3) session.selectParagraph(session.indexAt(at.x, at.y));
  else if (count === 2) session.selectWord(session.indexAt(at.x, at.y));
  else session.moveToPoint(at, at.shift);
}
