import type { DropPosition } from './reorder-rows';
import './drag-rows.css';

export interface RowDragging {
  /** Returns the ids to move when a row is dragged. */
  idsFor(rowId: string): readonly string[];
  /** Returns true if items can be dropped into the row. */
  canEnter?(rowId: string): boolean;
  /** Returns true if the items can be dropped next to the row. Defaults to always. */
  canStandBy?(ids: readonly string[], rowId: string): boolean;
  drop(ids: readonly string[], rowId: string, position: DropPosition): void;
}

/** Enables drag and drop for the rows of a list. Rows have their id in `data-id`. */
export function dragRows(list: HTMLElement, { idsFor, canEnter, canStandBy, drop }: RowDragging): void {
  let moving: readonly string[] | null = null;
  let marked: HTMLElement | null = null;

  const mark = (row: HTMLElement | null, position?: DropPosition): void => {
    if (marked && marked !== row) delete marked.dataset.drop;
    marked = row;
    if (row) row.dataset.drop = position;
  };
  const rowOf = (event: DragEvent) => (event.target as Element).closest<HTMLElement>('[data-id]');
  const positionOn = (row: HTMLElement, event: DragEvent): DropPosition => {
    const { top, height } = row.getBoundingClientRect();
    const y = (event.clientY - top) / height;
    if (y < 0.3) return 'above';
    if (y > 0.7) return 'below';
    if (canEnter?.(row.dataset.id!)) return 'into';
    return y < 0.5 ? 'above' : 'below';
  };

  list.addEventListener('dragstart', event => {
    const row = rowOf(event);
    if (!row || !event.dataTransfer) return;
    moving = idsFor(row.dataset.id!);
    event.dataTransfer.setData('text/plain', row.dataset.id!);
    event.dataTransfer.effectAllowed = 'move';
  });
  list.addEventListener('dragover', event => {
    const row = rowOf(event);
    if (!row || !moving) return;
    if (canStandBy && !canStandBy(moving, row.dataset.id!)) {
      mark(null);
      return;
    }
    event.preventDefault();
    event.dataTransfer!.dropEffect = 'move';
    mark(row, positionOn(row, event));
  });
  list.addEventListener('dragleave', event => {
    if (!list.contains(event.relatedTarget as Node | null)) mark(null);
  });
  list.addEventListener('drop', event => {
    const row = rowOf(event);
    if (!row || !moving) return;
    event.preventDefault();
    const ids = moving;
    moving = null;
    const position = positionOn(row, event);
    mark(null);
    drop(ids, row.dataset.id!, position);
  });
  list.addEventListener('dragend', () => {
    moving = null;
    mark(null);
  });
}
