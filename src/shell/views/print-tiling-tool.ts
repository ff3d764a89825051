import type { Transaction } from '../../core/document/history';
import type { ToolEvent } from '../../core/editor/tool-event';
import type { Point } from '../../core/geometry/types';
import { Tool } from '../../editing/gestures/tool';
import { type PrintTilingSettings, TILING_PAPER_SIZES, tilingOrigin } from './print-tiling';

interface Drag {
  transaction: Transaction;
  start: Point;
  origin: Point;
}

/** Moves the page tiles for printing. */
export class PrintTilingTool extends Tool {
  private drag: Drag | null = null;

  override activate(): void {
    super.activate();
    if (this.editor && !this.editor.viewOptions.printTiling) this.editor.setViewOption('printTiling', true);
  }

  override onPointerDown({ x, y }: ToolEvent): void {
    const { doc } = this;
    const transaction = doc && this.beginChange(() => doc.begin('Move Print Tiling'));
    if (transaction) this.drag = { transaction, start: { x, y }, origin: tilingOrigin(doc) };
  }

  override onPointerMove({ x, y }: ToolEvent): void {
    if (!this.drag) return;
    const { start, origin } = this.drag;
    this.doc!.updateRoot({ printTiling: { x: origin.x + x - start.x, y: origin.y + y - start.y } });
  }

  override onPointerUp(): void {
    this.drag?.transaction.commit();
    this.drag = null;
  }

  override cancel(): void {
    this.drag?.transaction.cancel();
    this.drag = null;
  }

  override commit(): void {
    this.onPointerUp();
  }

  override onDoubleClick(): void {
    const { doc } = this;
    if (!doc?.root.printTiling) return;
    this.beginChange(() => doc.transact('Reset Print Tiling', () => doc.updateRoot({ printTiling: null })));
  }

  override async openOptions(): Promise<void> {
    const { prefs, dialogs } = this.app;
    const { paper, orientation, margin } = prefs.get('printTiling');
    const values = await dialogs.form<PrintTilingSettings>({
      title: 'Print Tiling',
      fields: [
        {
          key: 'paper',
          label: 'Paper size',
          type: 'select',
          value: paper,
          options: Object.entries(TILING_PAPER_SIZES).map(([value, { label }]) => ({ value, label })),
        },
        {
          key: 'orientation',
          label: 'Orientation',
          type: 'radio',
          value: orientation,
          options: [
            { value: 'portrait', label: 'Portrait' },
            { value: 'landscape', label: 'Landscape' },
          ],
        },
        { key: 'margin', label: 'Printer margin', type: 'length', value: margin, min: 0 },
      ],
    });
    if (!values) return;
    prefs.set('printTiling', values);
    this.overlay();
  }
}
