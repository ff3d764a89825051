import { buildElement } from '../shell/ui/build-element';
import { type LayerRowState, LayerRowView } from './layer-row-view';
import { type LayerRow, LayerRows } from './layer-rows';

/** The number of extra rows rendered above and below the visible ones. */
const MARGIN = 4;

/** A virtual list: only the visible rows have elements. */
export class LayerRowList {
  /** The scroll container. */
  readonly el: HTMLElement;
  /** Contains the rows and has the keyboard focus for them. */
  readonly tree = buildElement('div.layer-tree', {
    role: 'tree',
    'aria-label': 'Layers',
    'aria-multiselectable': 'true',
    tabindex: '0',
  });
  rows = new LayerRows();
  height = 28;
  private readonly spacer = buildElement('div.layer-spacer');
  private readonly views = new Map<string, LayerRowView>();
  /**
   * The cached scroll position and height. Reading them from the DOM during an update would force another
   * layout.
   */
  private top = 0;
  private size = 0;
  private readonly observer: ResizeObserver;

  /** `onMove` is called when other rows become visible. */
  constructor(onMove: () => void) {
    this.el = buildElement('div.layer-viewport', this.spacer, this.tree);
    this.el.addEventListener('scroll', () => {
      this.top = this.el.scrollTop;
      onMove();
    });
    this.observer = new ResizeObserver(() => {
      if (!this.el.clientHeight) return;
      this.size = this.el.clientHeight;
      // An element that moves in the DOM loses its scroll position.
      this.scrollTo(this.top);
      onMove();
    });
  }

  /** Call this when the list becomes visible, possibly in another place. */
  follow(): void {
    this.observer.disconnect();
    this.observer.observe(this.el);
  }

  setRows(rows: LayerRows, height: number): void {
    this.rows = rows;
    this.height = height;
    this.spacer.style.height = `${rows.length * height}px`;
  }

  viewOf(id: string): LayerRowView | undefined {
    return this.views.get(id);
  }

  /** Renders the visible rows. `stateOf` returns null if a row's node no longer exists. */
  render(stateOf: (row: LayerRow, index: number) => LayerRowState | null): void {
    const { rows, height, tree, views } = this;
    const size = this.size || 400;
    // If the list became shorter, the browser adjusts the scroll position only later.
    const top = Math.max(0, Math.min(this.top, rows.length * height - size));
    const first = Math.max(0, Math.floor(top / height) - MARGIN);
    const end = Math.min(rows.length, Math.ceil((top + size) / height) + MARGIN);
    const shown: LayerRowState[] = [];
    for (let i = first; i < end; i++) {
      const state = stateOf(rows.at(i)!, i);
      if (state) shown.push(state);
    }

    const wanted = new Set(shown.map(state => state.row.id));
    const free: LayerRowView[] = [];
    for (const [id, view] of views) {
      if (wanted.has(id)) continue;
      views.delete(id);
      view.el.remove();
      free.push(view);
    }
    shown.forEach((state, i) => {
      const { id } = state.row;
      const view = views.get(id) ?? free.pop() ?? new LayerRowView();
      views.set(id, view);
      view.show(state);
      const there = tree.children[i] ?? null;
      if (there !== view.el) tree.insertBefore(view.el, there);
    });
    tree.style.transform = `translateY(${first * height}px)`;
  }

  /** Scrolls just enough to make a row fully visible. */
  reveal(index: number): void {
    const { top, size, height } = this;
    const start = index * height;
    if (start < top) this.scrollTo(start);
    else if (start + height > top + size) this.scrollTo(start + height - size);
  }

  /** Scrolls a row to the center. */
  center(index: number): void {
    this.size = this.el.clientHeight;
    this.scrollTo((index + 0.5) * this.height - this.size / 2);
  }

  private scrollTo(top: number): void {
    this.el.scrollTop = Math.max(0, top);
    this.top = this.el.scrollTop;
  }
}
