import type { Transaction } from '../../core/document/history';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { isGradientPaint } from '../../engines/paint/gradient';
import { addStop, stripGradientGeometry } from '../../engines/paint/gradient-edits';
import { gradientStopState, lastPlainGradient, selectedStop } from '../focus/gradient-stop-state';
import { type Annotator, gradientTargets, shownAnnotator } from './annotator';
import { drawAnnotator } from './draw-annotator';
import { changeEditedPaints, editedPaints } from './edited-paints';
import {
  deleteFreeformPoint,
  drawFreeform,
  type FreeformPart,
  freeformDown,
  freeformPartAt,
  freeformTarget,
} from './freeform-editing';
import {
  deleteGradientStop,
  dragGradientPart,
  dragNewVector,
  type GradientGesture,
  gradientUndoLabel,
  rememberGradientOf,
  updateGradients,
} from './gradient-gestures';
import { type GradientPart, gradientPartAt } from './gradient-parts';
import { editStop } from './stop-popover';
import './gradient-tool.css';

const CURSORS: Partial<Record<GradientPart['kind'] | FreeformPart['kind'], string>> = {
  rotate: 'var(--cursor-rotate)',
  bar: 'copy',
  segment: 'copy',
  origin: 'move',
  point: 'move',
};

/** Edits gradients on the canvas: their direction, shape and stops, and the points of freeform gradients. */
export class GradientTool extends GestureTool {
  override drag: GradientGesture | null = null;
  private hoverPart: GradientPart | FreeformPart | null = null;
  /**
   * The selection at the last press on a gradient. While it is unchanged, Delete removes the selected stop
   * instead of the objects.
   */
  private stopOwners: string | null = null;

  override activate(): void {
    this.hoverPart = null;
    super.activate();
    this.overlay();
  }

  override onHover(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const before = this.hoverPart;
    const freeform = freeformTarget(editor);
    const annotator = freeform ? null : shownAnnotator(editor);
    this.hoverPart = freeform
      ? freeformPartAt(editor, freeform, event)
      : annotator && gradientPartAt(editor, annotator, event);
    const nothing = freeform ? 'copy' : 'var(--cursor-gradient)';
    this.setCursor(this.hoverPart ? (CURSORS[this.hoverPart.kind] ?? 'pointer') : nothing);
    if (before?.kind !== this.hoverPart?.kind || pointOf(before) !== pointOf(this.hoverPart)) this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    const freeform = freeformTarget(editor);
    const taken = !!freeform && freeformDown(editor, freeform, event, this.begin);
    this.drag = taken === false ? this.pressGradient(editor, event) : taken;
    this.overlay();
  }

  override onDoubleClick(event: ToolEvent): void {
    const { editor } = this;
    const annotator = editor && !freeformTarget(editor) && shownAnnotator(editor);
    const part = annotator && gradientPartAt(editor, annotator, event);
    if (part && part.kind === 'stop') editStop(editor, annotator.node, part.index, event);
    else this.app.openPanel('gradient');
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    const { editor } = this;
    const deletes = event.key === 'Delete' || event.key === 'Backspace';
    if (!deletes || this.drag || !editor) return super.onKeyDown(event);
    const freeform = freeformTarget(editor);
    if (freeform) {
      deleteFreeformPoint(editor, freeform);
      return true;
    }
    const annotator = shownAnnotator(editor);
    if (!annotator || selectedIn(editor) !== this.stopOwners) return false;
    deleteGradientStop(editor, annotator.node, selectedStop(annotator.paint.stops));
    return true;
  }

  /** Commits the current drag when another tool is activated. */
  override commit(): void {
    const { drag } = this;
    this.drag = null;
    drag?.end();
  }

  override drawOverlay(...overlay: Parameters<GestureTool['drawOverlay']>): void {
    const [context, editor] = overlay;
    if (this.drag?.drawOverlay) {
      this.drag.drawOverlay(...overlay);
      return;
    }
    const freeform = freeformTarget(editor);
    if (freeform) {
      drawFreeform(context, editor, freeform, pointOf(this.hoverPart));
      return;
    }
    const annotator = shownAnnotator(editor);
    const hovered = this.hoverPart && !isFreeformPart(this.hoverPart) ? this.hoverPart.kind : null;
    if (annotator) drawAnnotator(context, editor, annotator, hovered);
  }

  /** Handles a press that didn't hit a freeform gradient. */
  private pressGradient(editor: Editor, event: ToolEvent): GradientGesture | null {
    const annotator = shownAnnotator(editor);
    const part = annotator && gradientPartAt(editor, annotator, event);
    this.stopOwners = part && selectedIn(editor);
    if (!part) return this.pressArtwork(editor, event);
    if (part.kind === 'bar') {
      this.addStopAt(editor, annotator, part.offset);
      return null;
    }
    const copy = part.kind === 'stop' && event.alt;
    const tx = this.begin(copy ? 'Duplicate Gradient Stop' : gradientUndoLabel(part.kind));
    if (!tx) return null;
    if (part.kind === 'stop') gradientStopState.setStop(part.index);
    return dragGradientPart(editor, annotator, part, event, { tx, copy });
  }

  private addStopAt(editor: Editor, { node }: Annotator, offset: number): void {
    const tx = this.begin('Add Gradient Stop');
    if (!tx) return;
    updateGradients(editor, [node.id], paint => {
      const added = addStop(paint, offset);
      gradientStopState.setStop(added.index);
      return added.paint;
    });
    tx.commit();
    rememberGradientOf(editor, node);
  }

  /** Selects the pressed object, adds a gradient if it has none, and starts dragging a new vector. */
  private pressArtwork(editor: Editor, event: ToolEvent): GradientGesture | null {
    const { doc } = editor;
    const hit = hitTestDocument(doc, event.x, event.y, hitTolerance(editor, 3), {
      filter: ({ id }) => editor.inIsolation(id),
    });
    const target = hit && editor.selectionTarget(hit.id);
    // The pressed object may be selected as part of a group.
    const isSelected =
      !target ||
      editor.selection.has(hit.id) ||
      doc.ancestors(hit.id).some(({ id }) => editor.selection.has(id));
    // If parts of this group are selected, select the pressed part instead of the group.
    const isPart = !isSelected && [...editor.selection].some(id => doc.isAncestor(target.id, id));
    if (!isSelected) editor.select([isPart ? hit.id : target.id]);
    const { nodes, paintOf } = editedPaints(editor);
    if (!nodes.length) return null;
    if (!isSelected || !gradientTargets(editor).length) {
      const plain = nodes.filter(node => !isGradientPaint(paintOf(node)));
      const tx = plain.length ? this.begin('Apply Gradient') : null;
      if (plain.length && !tx) return null;
      const gradient = stripGradientGeometry(lastPlainGradient(editor));
      changeEditedPaints(
        editor,
        plain.map(({ id }) => id),
        () => gradient,
      );
      tx?.commit();
    }
    return dragNewVector(editor, gradientTargets(editor), event, label => {
      this.stopOwners = selectedIn(editor);
      return this.begin(label);
    });
  }

  /** Starts a transaction. Returns null if the document can't be changed. */
  private readonly begin = (label: string): Transaction | null =>
    this.beginChange(() => this.doc!.begin(label));
}

const selectedIn = ({ selection }: Editor) => [...selection].join();

function isFreeformPart(part: GradientPart | FreeformPart): part is FreeformPart {
  return part.kind === 'point' || part.kind === 'segment';
}

/** Returns the index of a color point, or null for other parts. */
function pointOf(part: GradientPart | FreeformPart | null): number | null {
  return part?.kind === 'point' ? part.index : null;
}
