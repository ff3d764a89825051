import { collectSubtree, transformSubtreePaints } from '../../core/bounds/transform-nodes';
import type { TransformOptions } from '../../core/bounds/transform-options';
import type { Document } from '../../core/document/document';
import type { Transaction } from '../../core/document/history';
import type { Node, PathNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { isIdentityTransform } from '../../core/editor/measures';
import { transformAnchors } from '../../core/geometry/curves';
import { identityMatrix } from '../../core/geometry/matrix';
import type { Matrix } from '../../core/geometry/types';
import { editablePath } from '../../engines/type/layout/editable-path';
import { copyInPlace } from './copy-in-place';
import { clearMovedPicture, movesAsPicture, showMovedPicture } from './moved-picture';
import { PATTERNS_ONLY, preferredTransform } from './preferred-transform';
import { reshapePath } from './reshape-path';
import { middleKept, type SelectionMiddles, selectionMiddles } from './selection-middle';

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** Drags move the patterns inside the selected objects instead of the objects. */
    patternsOnly?: boolean;
  }
}

export interface TransformSessionOptions {
  /** Moves copies instead of the selected objects. */
  duplicate?: boolean;
  /** The undo text while copies are moved. Defaults to the label. */
  copyLabel?: string;
  /** Moves only the selected points of partly selected paths. */
  points?: boolean;
}

/**
 * An interactive transform of the selection, until `commit` or `cancel`. Every step starts from the original
 * records, so rounding errors don't add up. The document accepts no other changes meanwhile.
 */
export class TransformSession {
  readonly editor: Editor;
  readonly doc: Document;
  readonly patternsOnly: boolean;
  matrix: Matrix = identityMatrix();
  duplicate = false;
  /** The ids of the moved objects or copies. */
  ids: readonly string[] = [];

  private readonly labels: { move: string; copy: string };
  private tx: Transaction;
  private start: ReadonlyMap<string, Node> = new Map();
  private readonly middles: SelectionMiddles;
  private preview = false;
  private readonly movesPoints: boolean;
  /** The original records of paths that move by their selected points. */
  private partial: readonly PathNode[] = [];

  constructor(
    editor: Editor,
    label: string,
    { duplicate = false, copyLabel = label, points = false }: TransformSessionOptions = {},
  ) {
    this.editor = editor;
    this.doc = editor.doc;
    this.patternsOnly = !!editor.patternsOnly;
    this.movesPoints = points && !this.patternsOnly;
    this.labels = { move: label, copy: copyLabel };
    this.middles = selectionMiddles(editor);
    this.tx = this.open(duplicate);
  }

  get opts(): TransformOptions {
    return { ...preferredTransform(this.editor, this.ids), ...(this.patternsOnly && PATTERNS_ONLY) };
  }

  /** Shows the selection transformed by a matrix. Ignores matrices with non-finite numbers. */
  apply(matrix: Matrix): void {
    if (!matrix.every(Number.isFinite)) return;
    this.matrix = matrix;
    for (const path of this.partial) {
      const selected = this.editor.selectedAnchors(path.id);
      const moved = transformAnchors(path.anchors, matrix);
      reshapePath(
        this.doc,
        path,
        path.anchors.map((anchor, i) => (selected.has(i) ? moved[i] : anchor)),
      );
    }
    if (this.preview) showMovedPicture(this.editor, this.start, matrix);
    else transformSubtreePaints(this.doc, this.start, matrix, this.opts);
  }

  /** Switches between moving the objects and moving copies of them. */
  setDuplicate(duplicate: boolean): void {
    if (duplicate === this.duplicate) return;
    clearMovedPicture(this.editor, this.start);
    this.tx.cancel();
    this.tx = this.open(duplicate);
    this.apply(this.matrix);
  }

  /** Ends the transform with one undo step, or with none if nothing has moved. */
  commit(): void {
    const isMoved = !isIdentityTransform(this.matrix);
    if (!isMoved && !this.duplicate) {
      this.cancel();
      return;
    }
    if (this.preview) {
      clearMovedPicture(this.editor, this.start);
      transformSubtreePaints(this.doc, this.start, this.matrix, this.opts);
    }
    this.tx.commit();
    if (!isMoved) return;
    const { matrix, duplicate: copy, opts } = this;
    this.editor.lastTransform = { matrix, copy, opts, middle: middleKept(matrix, this.middles) };
  }

  /** Restores the document and the selection. */
  cancel(): void {
    clearMovedPicture(this.editor, this.start);
    this.tx.cancel();
  }

  private open(duplicate: boolean): Transaction {
    const { editor, doc, labels } = this;
    const tx = doc.begin(duplicate ? labels.copy : labels.move);
    this.duplicate = duplicate;
    const top = editor.topSelection();
    const partial = this.movesPoints && !duplicate ? top.filter(id => editor.isPartiallySelected(id)) : [];
    this.partial = partial.map(id => editablePath(doc.get(id))!);
    this.ids = duplicate ? copyInPlace(editor, top) : top.filter(id => !partial.includes(id));
    this.start = collectSubtree(doc, this.ids);
    // A moved picture can't show patterns that move inside stationary objects.
    const moved = this.ids.flatMap(id => doc.get(id) ?? []);
    this.preview = !this.patternsOnly && movesAsPicture(editor, moved, this.start);
    return tx;
  }
}
