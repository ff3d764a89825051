import type { Node } from '../../core/document/node';
import type { ToolEvent } from '../../core/editor/tool-event';
import { objectAt } from '../../editing/gestures/object-at';
import { Tool } from '../../editing/gestures/tool';
import { makeBlend } from './blend-actions';

const NEXT_HINT = 'Click another object to blend with it';

/** Blends two objects that are clicked one after the other. */
export class BlendTool extends Tool {
  private first: string | null = null;

  /** Keeps the first object, because shortcuts may switch to another tool for a moment. */
  override activate(): void {
    this.setCursor('crosshair');
    this.status(this.first ? NEXT_HINT : undefined);
  }

  override commit(): void {
    this.first = null;
  }

  override cancel(): void {
    this.first = null;
  }

  override hitAt(event: ToolEvent): Node | null {
    const { editor } = this;
    const hit = editor && objectAt(editor, event);
    return hit && (editor.selectionTarget(hit.id) ?? hit);
  }

  override onHover(event: ToolEvent): void {
    const target = this.hitAt(event);
    this.setCursor(target ? 'pointer' : 'crosshair');
    this.editor?.setHover(target?.id ?? null);
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor, first } = this;
    if (!editor) return;
    if (event.alt) {
      this.openOptions();
      return;
    }
    const id = this.hitAt(event)?.id ?? null;
    if (!id || !first || first === id || !editor.doc.has(first) || areNested(this.doc!, first, id)) {
      this.first = id;
      if (id) editor.select([id]);
      this.status(id ? NEXT_HINT : undefined);
      return;
    }
    this.first = null;
    this.beginChange(() => makeBlend(this.app, [first, id]));
    this.status();
  }

  override onKeyDown(event: KeyboardEvent): boolean {
    if (event.key !== 'Escape' || !this.first) return false;
    this.first = null;
    this.status();
    return true;
  }

  override openOptions(): void {
    void this.app.commands.run('blend.options');
  }
}

/** Whether one object contains the other, which is possible after isolation mode was entered or left. */
function areNested(doc: NonNullable<Tool['doc']>, a: string, b: string): boolean {
  return doc.isAncestor(a, b) || doc.isAncestor(b, a);
}
