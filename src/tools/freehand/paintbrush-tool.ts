import type { StyleFields } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { PointerSample } from '../../core/editor/tool-event';
import { newArtStyle } from '../../editing/gestures/new-art-style';
import { PencilTool } from './pencil-tool';

const LEAST_WIDTH = 0.25;

/** Draws freehand strokes with round caps and no fill. */
export class PaintbrushTool extends PencilTool {
  /** The bracket keys change the width of new strokes. */
  override onKeyDown(event: KeyboardEvent): boolean {
    const step = event.key === '[' ? -1 : event.key === ']' ? 1 : 0;
    const { editor } = this;
    if (!step || !editor) return super.onKeyDown(event);
    const strokeWidth = Math.max(LEAST_WIDTH, (editor.style.strokeWidth ?? 1) + step);
    editor.setStyle({ strokeWidth });
    this.app.notify(`Brush size ${strokeWidth} pt`, { polite: true });
    return true;
  }

  protected override pathStyle(editor: Editor, _points: readonly PointerSample[]): Partial<StyleFields> {
    const style = newArtStyle(editor);
    const stroke = style.stroke ?? style.fill ?? { type: 'solid', color: '#000000' };
    return { ...style, fill: null, stroke, strokeCap: 'round', strokeJoin: 'round' };
  }
}
