import type { Document } from '../../core/document/document';
import type { Guide } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Point } from '../../core/geometry/types';

declare module '../../core/editor/editor' {
  interface EditorExtras {
    /** The index of the selected guide. Objects and guides can't be selected together. */
    selectedGuide?: number | null;
  }
}

/** Returns the guide at a point, or −1. Hidden and locked guides are ignored. */
export function guideAt({ doc, view, viewOptions }: Editor, point: Point, pixels = 3): number {
  if (!viewOptions.guides || viewOptions.lockGuides) return -1;
  let found = -1;
  let least = pixels * view.unit;
  for (const [i, { axis, pos }] of doc.root.guides.entries()) {
    const distance = Math.abs(point[axis] - pos);
    if (distance > least) continue;
    least = distance;
    found = i;
  }
  return found;
}

/** Replaces a guide, or removes it for null. Must run inside a transaction. */
export function setGuide(doc: Document, index: number, guide: Guide | null): void {
  const { guides } = doc.root;
  if (!guides[index]) return;
  doc.updateRoot({ guides: guide ? guides.with(index, guide) : guides.toSpliced(index, 1) });
}

export function selectGuide(editor: Editor, index: number | null): void {
  if ((editor.selectedGuide ?? null) === index) return;
  if (index !== null) editor.clearSelection();
  editor.selectedGuide = index;
  editor.emit('overlay');
}

/** Returns the selected guide, which keys apply to. */
export function selectedGuide({ selectedGuide: index, doc, selection }: Editor): Guide | null {
  return (index != null && !selection.size && doc.root.guides[index]) || null;
}

const ARROWS: Record<string, { axis: Guide['axis']; by: number }> = {
  ArrowLeft: { axis: 'x', by: -1 },
  ArrowRight: { axis: 'x', by: 1 },
  ArrowUp: { axis: 'y', by: -1 },
  ArrowDown: { axis: 'y', by: 1 },
};

/**
 * Moves the selected guide with the arrow keys and deselects it with Escape. Returns whether the key was
 * handled.
 */
export function guideKeyDown(editor: Editor, { key, shiftKey, ctrlKey, metaKey }: KeyboardEvent): boolean {
  const guide = selectedGuide(editor);
  const arrow = ARROWS[key];
  if (guide && key === 'Escape') selectGuide(editor, null);
  else if (guide && arrow?.axis === guide.axis && !ctrlKey && !metaKey) {
    const { doc, prefs } = editor;
    const pos = guide.pos + arrow.by * prefs.get('keyboardIncrement') * (shiftKey ? 10 : 1);
    const move = () => setGuide(doc, editor.selectedGuide!, { ...guide, pos });
    doc.transact('Move Guide', move, { coalesce: 'nudge-guide' });
  } else return false;
  return true;
}

export function drawSelectedGuide(context: CanvasRenderingContext2D, editor: Editor, color: string): void {
  const { view, viewOptions } = editor;
  const guide = viewOptions.guides && selectedGuide(editor);
  if (!guide) return;
  const { x, y, w, h } = view.visibleRect(2);
  const ends = guide.axis === 'x' ? [guide.pos, y, guide.pos, y + h] : [x, guide.pos, x + w, guide.pos];
  const [from, to] = [view.toScreen(ends[0], ends[1]), view.toScreen(ends[2], ends[3])];
  context.strokeStyle = color;
  context.lineWidth = 2;
  context.setLineDash([]);
  context.beginPath();
  context.moveTo(from.x, from.y);
  context.lineTo(to.x, to.y);
  context.stroke();
}

export function deleteSelectedGuide(editor: Editor): void {
  const { doc, selectedGuide: index } = editor;
  if (index == null) return;
  doc.transact('Delete Guide', () => setGuide(doc, index, null));
  selectGuide(editor, null);
}
