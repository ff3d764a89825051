import { UserError } from '../../base/user-error';
import type { Document } from '../../core/document/document';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { ThemeColors } from '../../core/render/canvas-hooks';

/** The application, for tools. `app.ts` declares that it has all members of `App`. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by declaration merging
export interface ToolHost {}

/** A tool class. `id` is its key in the registry. */
export interface ToolClass {
  new (app: ToolHost): Tool;
  readonly id: string;
  readonly label: string;
  readonly shortcut: string;
  readonly icon: string;
  readonly hint: string;
  readonly cursor: string;
}

/** Returns the label of a tool without " Tool". */
export function shortToolName({ label }: Pick<ToolClass, 'label'>): string {
  return label.replace(/ Tool$/, '');
}

/**
 * The base class of all tools. One instance serves all open documents, so state of a gesture must end with
 * the gesture, and so must a transaction that it opens.
 */
export class Tool {
  static readonly id: string = 'tool';
  static readonly label: string = 'Tool';
  /** One key with optional `Shift` and `Alt`. */
  static readonly shortcut: string = '';
  static readonly icon: string = 'mouse-pointer-2';
  /** Shown in the status bar; alternatives are joined by " | ". */
  static readonly hint: string = '';
  /** The cursor until the tool sets another one. */
  static readonly cursor: string = 'default';

  readonly app: ToolHost;
  cursor = 'default';
  /** With `direct`, the overlay shows the anchors and handles of selected paths. */
  selectionMode: 'object' | 'direct' = 'object';
  showsBoundingBox = false;
  /** True if quick presses at one position are separate strokes and never a double click. */
  readonly pressesApart: boolean = false;
  /** True for freehand drawing tools. No buttons appear near the artwork, where the next stroke may start. */
  readonly drawsFreehand: boolean = false;

  /**
   * True if the tool applies the graphic style selected in the panel. Clicking a style then only selects it.
   */
  readonly usesGraphicStyle: boolean = false;

  constructor(app: ToolHost) {
    this.app = app;
  }

  get id(): string {
    return (this.constructor as typeof Tool).id;
  }

  /** The undo text, and the title of the tool's dialogs. */
  get title(): string {
    return shortToolName(this.constructor as typeof Tool);
  }

  get editor(): Editor | null {
    return this.app.editor;
  }

  get doc(): Document | null {
    return this.editor?.doc ?? null;
  }

  /**
   * Called when the tool becomes current or temporary, and also when a key for a temporary tool is released.
   * Must not end work in progress: `commit` and `deactivate` do.
   */
  activate(): void {
    this.setCursor((this.constructor as typeof Tool).cursor);
    this.status();
  }

  deactivate(): void {}
  onPointerDown(_event: ToolEvent): void {}
  onPointerMove(_event: ToolEvent): void {}
  onPointerUp(_event: ToolEvent): void {}
  /** Called when the pointer moves without a gesture. Never called for touch. */
  onHover(_event: ToolEvent): void {}
  /** Called instead of `onPointerDown` for the second press. No move or release events follow. */
  onDoubleClick(_event: ToolEvent): void {}

  /** Returns true if the tool handled the key. */
  onKeyDown(_event: KeyboardEvent): boolean {
    return false;
  }

  /** Draws the tool's overlay in screen pixels. */
  drawOverlay(_context: CanvasRenderingContext2D, _editor: Editor, _colors: ThemeColors): void {}
  /** Cancels the gesture and reverts its changes. */
  cancel(): void {}
  /** Finishes pending work before the tool or document changes. */
  commit(): void {}
  /** Returns true while the tool still has to do what was drawn with it. It can't be replaced then. */
  isBehind?(): boolean;
  /** Calls `next`, which chooses another tool, once this one can finish. Returns false if it can now. */
  postpone?(next: () => void): boolean;
  openOptions?(): unknown;
  /** Returns true if the next press continues something unfinished. Nothing may cover the canvas then. */
  isDrawing?(): boolean;
  /**
   * Discards unfinished work that has no undo step yet. Undo calls this first. Returns false if there was
   * none.
   */
  takeBack?(): boolean;
  /** Returns the object under the pointer, for the context menu. */
  hitAt?(event: ToolEvent): Node | null;
  /** Returns true if the tool wants a key that is also a command's shortcut. */
  claimsKey?(event: KeyboardEvent): boolean;
  /** Starts editing a text. Only the type tool implements it. */
  editText?(id: string, event: ToolEvent): void;

  /** Whether the target layer can be drawn on. If not, tells the user why. */
  protected mayDraw(editor: Editor): boolean {
    if (editor.canDrawInTarget()) return true;
    this.app.notify('The target layer is locked or hidden.');
    return false;
  }

  /**
   * Calls `begin` to start a change of the document. Returns null if another change is open or the user may
   * only view the document, who then gets a message.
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

  /** Returns true for Enter on the canvas, the keyboard equivalent of a click in the middle of the view. */
  protected isEnterOnCanvas({ key, target, metaKey, ctrlKey, altKey }: KeyboardEvent): boolean {
    const onCanvas = !target || target === document.body || target === this.app.canvasHost;
    return key === 'Enter' && onCanvas && !metaKey && !ctrlKey && !altKey;
  }

  setCursor(name: string): void {
    this.cursor = name;
    this.app.setCanvasCursor(name);
  }

  /** Requests a redraw of the overlay. */
  overlay(): void {
    this.editor?.emit('overlay');
  }

  /** Shows a text in the status bar, by default the tool's hint. */
  status(text = (this.constructor as typeof Tool).hint): void {
    this.app.setStatusHint(text);
  }
}
