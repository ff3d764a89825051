/*
 * Keeps a keyboard-navigable list of brush buttons in step with the state passed in. `show` builds
 * or reuses the items, and `mark` then sets selection, current brush and tab stop on them, so it
 * has to follow each `show` that changed something. An intersection observer queues items in
 * `undrawn` as they come into sight, and `drawSome` works off that queue in short slices. Clicks
 * and keys change no brushes here; they are passed on to the `BrushListActions` of the owner.
 */
import type { Brush, BrushType } from '../../engines/brushes/brush';
import { BRUSH_TYPES } from '../../engines/brushes/brush-types';
import { setListContent } from '../../shell/panels/list-content';
import { buildElement } from '../../shell/ui/build-element';
import { emptyNote } from '../../shell/ui/small-controls';
import { itemByKey, setTabStop } from '../../shell/ui/tab-stop';
import { drawBrushPreview } from './brush-preview';

/** The order of brush types in the panel. */
export const BRUSH_TYPE_ORDER: readonly BrushType[] = [
  'calligraphic',
  'scatter',
  'art',
  'bristle',
  'pattern',
];

export type BrushView = 'thumbnail' | 'list';

const PICTURES = { thumbnail: { w: 76, h: 30 }, list: { w: 110, h: 24 } } as const;
/** The time slice for drawing previews, in milliseconds. */
const SLICE = 16;

export interface BrushListActions {
  /** `adds` is true if the other brushes stay selected. */
  press(brush: Brush, adds: boolean): void;
  open(brush: Brush): void;
  remove(brush: Brush): void;
}

/** Shown while no document is open. */
export const NO_DOCUMENT: readonly Brush[] = [];

export interface ShownBrushes {
  brushes: readonly Brush[];
  view: BrushView;
  hiddenTypes: readonly BrushType[];
  /** The stroke color of previews. */
  color: string;
  /** Whether brushes can be reordered by dragging. */
  movable: boolean;
}

/** Lists brushes by type, as thumbnails or with names. Previews are drawn when they become visible. */
export class BrushList {
  readonly el = buildElement('div.brush-list', {
    role: 'listbox',
    'aria-label': 'Brushes',
    'aria-multiselectable': 'true',
    onkeydown: event => this.onKeyDown(event),
  });
  /** The brush that is focusable by Tab. */
  focusId: string | null = null;
  private readonly actions: BrushListActions;
  private shown: ShownBrushes | null = null;
  /**
   * The last arguments of `mark`, or empty if the items have to be marked again.
   */
  private marks: unknown[] = [];
  /** In the order of keyboard navigation. */
  private items = new Map<Brush, HTMLElement>();
  /**
   * Being weak, this map needs no cleanup when items are dropped.
   */
  private readonly brushOf = new WeakMap<Element, Brush>();
  private readonly undrawn = new Set<Element>();
  private readonly sight = new IntersectionObserver(entries => this.follow(entries), { rootMargin: '60px' });

  constructor(actions: BrushListActions) {
    this.actions = actions;
  }

  /** Shows brushes. Existing elements and previews are reused. */
  show(next: ShownBrushes): void {
    const before = this.shown;
    const keys = Object.keys(next) as (keyof ShownBrushes)[];
    // Values are compared by identity, so a changed list of brushes or hidden types has to be a
    // new array to be noticed.
    if (before && keys.every(key => next[key] === before[key])) return;
    const old = this.items;
    // The view sets the canvas size and the color is painted into the preview, so a change of
    // either makes all items anew. Otherwise items are reused by brush object, and a brush
    // replaced by a new object gets a new item even if its id is the same.
    const known = before?.view === next.view && before.color === next.color ? old : null;
    this.shown = next;
    this.items = new Map();
    const groups = BRUSH_TYPE_ORDER.flatMap(type => {
      const brushes = next.brushes.filter(brush => brush.type === type);
      if (!brushes.length || next.hiddenTypes.includes(type)) return [];
      const { label, shortLabel } = BRUSH_TYPES.find(({ id }) => id === type)!;
      // Filling the map group by group gives it the order on screen, which keyboard navigation
      // relies on.
      for (const brush of brushes) this.items.set(brush, known?.get(brush) ?? this.makeItem(brush, next));
      return buildElement(
        'div.brush-group',
        { role: 'group', 'aria-label': label },
        buildElement('div.brush-group-title', { 'aria-hidden': 'true' }, shortLabel),
        brushes.map(brush => this.items.get(brush)!),
      );
    });
    // Items that weren't taken over must leave the observer and the queue, or previews would be
    // drawn for elements no longer in the list.
    for (const [brush, item] of old) if (this.items.get(brush) !== item) this.forget(item);
    // Has to be read before the content is replaced, since an element loses focus when it is
    // removed from the page.
    const focused = this.el.contains(document.activeElement);
    this.el.dataset.view = next.view;
    setListContent(this.el, groups, emptyNote(reasonForNothing(next.brushes)));
    for (const item of this.items.values()) item.draggable = next.movable;
    if (focused) this.itemOf(this.focusId)?.focus();
    // Makes the next `mark` run even with the same arguments, because new items have no marks yet.
    this.marks = [];
  }

  /** Marks the selected brushes, the one used by the selected strokes, and the one for new strokes. */
  mark(selected: ReadonlySet<string>, used: string | null, current: string | null): void {
    const marks = [selected, used, current];
    // The set is also compared by identity, so a changed selection must come as a new set.
    if (marks.every((mark, i) => mark === this.marks[i])) return;
    this.marks = marks;
    for (const [{ id }, item] of this.items) {
      item.ariaSelected = String(selected.has(id));
      item.ariaCurrent = id === used ? 'true' : null;
      item.classList.toggle('current', id === current);
    }
    // Keeps the list reachable by Tab: the last focused brush wins, then the used one, then the
    // first. With an empty list, this is undefined.
    const stop = this.itemOf(this.focusId) ?? this.itemOf(used) ?? this.items.values().next().value;
    setTabStop([...this.items.values()], stop);
  }

  focus(id: string): void {
    this.focusId = id;
    const item = this.itemOf(id);
    setTabStop([...this.items.values()], item);
    item?.focus();
  }

  private itemOf(id: string | null): HTMLElement | undefined {
    for (const [brush, item] of this.items) if (brush.id === id) return item;
    return undefined;
  }

  private makeItem(brush: Brush, { view }: ShownBrushes): HTMLElement {
    const { w, h } = PICTURES[view];
    const { label } = BRUSH_TYPES.find(({ id }) => id === brush.type)!;
    const item = buildElement(
      'button.brush-item',
      {
        type: 'button',
        role: 'option',
        'aria-label': `${brush.name}, ${label}`,
        'data-tip': view === 'thumbnail' ? brush.name : null,
        'data-id': brush.id,
        onclick: event => this.press(brush, event),
        ondblclick: () => this.actions.open(brush),
      },
      buildElement('canvas.brush-thumb', {
        'aria-hidden': 'true',
        style: { width: `${w}px`, height: `${h}px` },
      }),
      view === 'list' && buildElement('span.brush-name', brush.name),
    );
    this.brushOf.set(item, brush);
    this.sight.observe(item);
    return item;
  }

  private forget(item: HTMLElement): void {
    this.sight.unobserve(item);
    this.undrawn.delete(item);
  }

  private follow(entries: readonly IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting } of entries) {
      // Items that scroll away before their turn leave the queue, so fast scrolling doesn't draw
      // what nobody sees.
      if (isIntersecting) this.undrawn.add(target);
      else this.undrawn.delete(target);
    }
    this.drawSome();
  }

  private drawSome(): void {
    const end = performance.now() + SLICE;
    for (const item of this.undrawn) {
      // Once the slice is used up, the rest waits for the next frame. The check comes before each
      // item, so a slow preview can overrun the slice, but no second one starts after it.
      if (performance.now() > end) {
        requestAnimationFrame(() => this.drawSome());
        return;
      }
      this.undrawn.delete(item);
      // A preview is drawn once per item, so there is nothing left to observe.
      this.sight.unobserve(item);
      // `show` sets this before it makes the first item, so it can't be null here.
      const { view, color } = this.shown!;
      const brush = this.brushOf.get(item)!;
      drawBrushPreview(item.querySelector('canvas')!, brush, { ...PICTURES[view], color });
    }
  }

  private press(brush: Brush, { shiftKey, metaKey, ctrlKey }: MouseEvent): void {
    this.focusId = brush.id;
    this.actions.press(brush, shiftKey || metaKey || ctrlKey);
  }

  private onKeyDown(event: KeyboardEvent): void {
    const brushes = [...this.items.keys()];
    // Keys are handled only if an item itself is the target.
    const at = brushes.findIndex(brush => this.items.get(brush) === event.target);
    if (at < 0) return;
    // Up and down are handled by position, and other keys by index. In the outermost row
    // `goalOnLine` returns the item itself, so focus stays there instead of passing to
    // `itemByKey`.
    const goal =
      goalOnLine(event.key, [...this.items.values()], at) ?? itemByKey(event.key, at, brushes.length);
    // Index 0 is a valid goal, hence the comparison with null.
    if (goal !== null) this.focus(brushes[goal].id);
    else if (event.key === 'Enter' || event.key === ' ') this.actions.press(brushes[at], false);
    else if ((event.key === 'Delete' || event.key === 'Backspace') && this.shown!.movable)
      this.actions.remove(brushes[at]);
    else return;
    // Without this, Enter would also click the focused button and press the brush twice.
    event.preventDefault();
    event.stopPropagation();
  }
}

/**
 * Returns the index of the item above or below another one. Rows can have different lengths, since each type
 * starts a new one.
 */
function goalOnLine(key: string, items: readonly HTMLElement[], at: number): number | null {
  const way = { ArrowUp: -1, ArrowDown: 1 }[key];
  if (!way) return null;
  const { offsetTop, offsetLeft } = items[at];
  let [goal, least] = [at, Infinity];
  items.forEach((item, i) => {
    // Positive for rows in the wanted direction, so the item's own row is ruled out. A row 40px
    // away with an item 300px to the side scores 400300 and beats one 80px away straight in line,
    // with 800000.
    const lines = (item.offsetTop - offsetTop) * way;
    // The closest row takes precedence over the horizontal distance.
    const away = lines * 1e4 + Math.abs(item.offsetLeft - offsetLeft);
    if (lines > 0 && away < least) [goal, least] = [i, away];
  });
  return goal;
}

function reasonForNothing(brushes: readonly Brush[]): string {
  // Only the constant itself means that no document is open; any other empty array stands for a
  // document without brushes.
  if (brushes === NO_DOCUMENT) return 'No document';
  return brushes.length ? 'All brush types are hidden.' : 'No brushes. Open a library or make a new brush.';
}
