import { collectSubtree } from '../../core/bounds/transform-nodes';
import type { Transaction } from '../../core/document/history';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { translateMatrix } from '../../core/geometry/matrix';
import { ARROW_DIRECTIONS } from '../../editing/gestures/arrow-directions';
import { clearMovedPicture, movesAsPicture, showMovedPicture } from '../../editing/gestures/moved-picture';
import { moveSelectionBy } from '../../editing/operations/move-selection';
import type { App } from './app';

let arrowPresses = 0;
/**
 * The value of `selectionChanges` at the last arrow key that moved whole objects. Only such moves can
 * continue as a moved picture.
 */
const movedWhole = new WeakMap<Editor, number>();
let held: HeldMove | null = null;

/** Moves the selection by an arrow key. A held key creates one undo step. */
export function nudge({ editor, input, prefs }: App, event: KeyboardEvent): boolean {
  const direction = ARROW_DIRECTIONS[event.key];
  if (!direction || !editor?.hasSelection()) return false;
  event.preventDefault();
  // Dragged objects only follow the pointer.
  if (input.active) return true;
  if (!event.repeat) arrowPresses++;
  const step = prefs.get('keyboardIncrement') * (event.shiftKey ? 10 : 1);
  const [dx, dy] = direction.map(part => part * step);
  const coalesce = `nudge ${arrowPresses}`;
  if (event.repeat && !event.altKey) held ??= holdMove(editor, event.key, coalesce);
  if (held) {
    held.by(dx, dy);
    return true;
  }
  const isWhole = moveSelectionBy(editor, dx, dy, { copy: event.altKey, coalesce });
  movedWhole.set(editor, isWhole ? editor.selectionChanges : -1);
  return true;
}

/**
 * Starts a move by a held arrow key that shows many objects as a moved picture. Changing them at every repeat
 * would be too slow. Returns null for few objects or parts of objects.
 */
function holdMove(editor: Editor, key: string, coalesce: string): HeldMove | null {
  if (movedWhole.get(editor) !== editor.selectionChanges || editor.doc.tx) return null;
  const top = editor.topSelection();
  const moving = collectSubtree(editor.doc, top);
  const nodes = top.flatMap(id => editor.doc.get(id) ?? []);
  return movesAsPicture(editor, nodes, moving) ? new HeldMove(editor, moving, key, coalesce) : null;
}

class HeldMove {
  private readonly editor: Editor;
  private readonly moving: ReadonlyMap<string, Node>;
  private readonly coalesce: string;
  /** Prevents other changes of the document and selection, as in a drag. */
  private readonly tx: Transaction;
  private readonly ended = new AbortController();
  private step = translateMatrix(0, 0);
  private x = 0;
  private y = 0;

  constructor(editor: Editor, moving: ReadonlyMap<string, Node>, key: string, coalesce: string) {
    this.editor = editor;
    this.moving = moving;
    this.coalesce = coalesce;
    this.tx = editor.doc.begin('Move', { coalesce });
    const options = { capture: true, signal: this.ended.signal };
    for (const type of ['keyup', 'pointerdown', 'blur'])
      window.addEventListener(type, () => this.end(), options);
    // Any other key ends the move first, so that it finds the objects at their visible position.
    window.addEventListener('keydown', next => (next.repeat && next.key === key) || this.end(), options);
  }

  by(dx: number, dy: number): void {
    this.step = translateMatrix(dx, dy);
    this.x += dx;
    this.y += dy;
    showMovedPicture(this.editor, this.moving, translateMatrix(this.x, this.y));
  }

  private end(): void {
    this.ended.abort();
    held = null;
    const { editor, moving, coalesce, step } = this;
    clearMovedPicture(editor, moving);
    this.tx.commit();
    editor.doc.continueStep(coalesce);
    if (!moveSelectionBy(editor, this.x, this.y, { coalesce })) return;
    // Transform Again repeats a single step, as it does for moves without a picture.
    const { lastTransform } = editor;
    editor.lastTransform = { ...lastTransform, matrix: step, inAll: lastTransform?.matrix };
  }
}
