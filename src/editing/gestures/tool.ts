import { UserError } from '../../base/user-error';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { ThemeColors } from '../../core/render/canvas-hooks';

/** The application that tools work in: the `App`, which says so beside its class. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration merging
export interface ToolHost {}

/** A tool class as the application registers it; `id` is its key. */
export interface ToolClass {
  new (app: ToolHost): Tool;
  readonly id: string;
  readonly label: string;
  readonly shortcut: string;
  readonly icon: string;
  readonly hint: string;
}

/**
 * The base of every tool. One instance serves all open documents through `editor`, so what a gesture needs lives
 * no longer than the gesture. A transaction that a tool opens on the way ends with the gesture.
 */
export class Tool {
  static readonly id: string = 'tool';
  static readonly label: string = 'Tool';
  /** One key with optional `Shift` and `Alt`. */
  static readonly shortcut: string = '';
  static readonly icon: string = 'mouse-pointer-2';
  /** Shown in the status bar; alternatives are joined by " | ". */
  static readonly hint: string = '';

  readonly app: ToolHost;
  cursor = 'default';
  /** With `direct` the overlay shows the anchors and handles of selected paths. */
  selectionMode: 'object' | 'direct' = 'object';
  showsBoundingBox = false;
  /** Quick presses at one place are so many strokes, and never a double click. */
  readonly pressesApart: boolean = false;
  /** It draws lines and dots by hand, one beside the other: no buttons come up where the next one may begin. */
  readonly drawsFreehand: boolean = false;

  /** The tool hands on the graphic style that is selected in the panel: a click there only selects it. */
  readonly usesGraphicStyle: boolean = false;

  constructor(app: ToolHost) {
    this.app = app;
  }

  get id(): string {
    return (this.constructor as typeof Tool).id;
  }

  get editor(): Editor | null {
    return this.app.editor;
  }

  get doc(): Document | null {
    return this.editor?.doc ?? null;
  }

  /**
   * The tool became current, or temporary. Also called when the key that had brought another tool is released, as after
   * every shortcut: what was begun goes on. `commit` and `deactivate` end it.
   */
  activate(): void {}
  deactivate(): void {}
  onPointerDown(_event: ToolEvent): void {}
  onPointerMove(_event: ToolEvent): void {}
  onPointerUp(_event: ToolEvent): void {}
  /** The pointer moves while no gesture is under way; never called for touch. */
  onHover(_event: ToolEvent): void {}
  /** Called instead of `onPointerDown` for the second press; no moves or release of it follow. */
  onDoubleClick(_event: ToolEvent): void {}

  /** Answers whether the tool consumed the key. */
  onKeyDown(_event: KeyboardEvent): boolean {
    return false;
  }

  /** Draws the tool's own feedback in screen pixels. */
  drawOverlay(_context: CanvasRenderingContext2D, _editor: Editor, _colors: ThemeColors): void {}
  /** Abandons the gesture and undoes what it has changed. */
  cancel(): void {}
  /** Finishes pending work before another tool or document takes over. */
  commit(): void {}
  openOptions?(): unknown;
  /** Whether something is begun that the next press goes on with: nothing may stand in its way. */
  isDrawing?(): boolean;
  /** Gives up what is begun and no undo step yet, as Undo does first; answers whether there was anything. */
  takeBack?(): boolean;
  /** The object under the pointer, for the context menu. */
  hitAt?(event: ToolEvent): Node | null;
  /** Whether the tool wants a key that is also a command's shortcut. */
  claimsKey?(event: KeyboardEvent): boolean;
  /** Begins to edit a text; only the type tool does. */
  editText?(id: string, event: ToolEvent): void;

  /**
   * Begins a change of the document by hand. Answers null where the document takes none: while another change is
   * open, and for viewers, who are told.
   */
  protected beginChange<T>(begin: () => T): T | null {
    if (this.doc?.tx) return null;
    try {
      return begin();
    } catch (error) {
      if (!(error instanceof UserError)) throw error;
      this.app.notify(error.message, { error: true });
      return null;
    }
  }

  /** Enter on the canvas itself does what a click in the middle of the view would, for whoever has no pointer. */
  protected isEnterOnCanvas({ key, target, metaKey, ctrlKey, altKey }: KeyboardEvent): boolean {
    const onCanvas = !target || target === document.body || target === this.app.canvasHost;
    return key === 'Enter' && onCanvas && !metaKey && !ctrlKey && !altKey;
  }

  setCursor(name: string): void {
    this.cursor = name;
    this.app.setCanvasCursor(name);
  }

  /** Has the overlay drawn again on the next display frame. */
  overlay(): void {
    this.editor?.emit('overlay');
  }

  /** Shows a text in the status bar, or the tool's hint. */
  status(text = (this.constructor as typeof Tool).hint): void {
    this.app.setStatusHint(text);
  }
}
