import type { Node } from '../document/node';
import type { Preferences } from '../document/preferences';
import type { ThemeColors } from '../render/canvas-hooks';
import type { Editor } from './editor';
import type { ToolEvent } from './tool-event';

/** What the canvas needs of a tool. The base class of all tools implements it. */
export interface ToolInHand {
  readonly id: string;
  readonly cursor: string;
  /** With `direct` the overlay shows the anchors and handles of selected paths. */
  readonly selectionMode: 'object' | 'direct';
  readonly showsBoundingBox: boolean;
  /** Quick presses at one place are separate strokes, never a double click. */
  readonly pressesApart: boolean;
  /** Id of the path that is being drawn point by point. */
  readonly drawnPath?: string | null;
  readonly app: ToolOwner;
  activate(): void;
  deactivate(): void;
  onPointerDown(event: ToolEvent): void;
  onPointerMove(event: ToolEvent): void;
  onPointerUp(event: ToolEvent): void;
  onHover(event: ToolEvent): void;
  onDoubleClick(event: ToolEvent): void;
  /** Returns whether the tool has handled the key. */
  onKeyDown(event: KeyboardEvent): boolean;
  hitAt?(event: ToolEvent): Node | null;
  drawOverlay(context: CanvasRenderingContext2D, editor: Editor, colors: ThemeColors): void;
  cancel(): void;
}

/** Provides the tools. While a key is held, `tempTool` replaces the current tool. */
export interface ToolOwner {
  readonly input?: { readonly tempTool: ToolInHand | null };
}

/** What the canvas needs of the application around it. */
export interface CanvasOwner extends ToolOwner {
  readonly editor: Editor | null;
  readonly tool: ToolInHand | null;
  readonly prefs: Preferences;
  getTool?(id: string): ToolInHand | null;
  readonly views: ReadonlyMap<Editor, { readonly host: HTMLElement }>;
  readonly rulers?: { setPointer(event: ToolEvent | null): void };
  setPointerStatus?(event: ToolEvent | null): void;
  setCanvasCursor(cursor: string): void;
  /** Opens the context menu of the canvas at window coordinates. */
  showContextMenu(x: number, y: number): void;
}
