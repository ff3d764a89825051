/*
 * Shows swatches and color groups as a listbox of thumbnails or lines, and reports clicks, keys
 * and drags to its owner through events. `render` takes the whole content, reuses or builds an
 * element for each row and records it in a map, which the handlers then use to get from an id to
 * its row. The set of selected ids belongs to the caller and is edited in place, so the owner has
 * to render again to show a new selection. A press may turn into a drag, which ends in a move and
 * suppresses the click that follows it.
 */
import type { Swatch } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';
import { icon } from '../../shell/ui/icons';
import { paintSwatch } from '../../shell/ui/paint-swatch';
import { itemByKey, itemsPerLine, setTabStop } from '../../shell/ui/tab-stop';
import { type SwatchKind, type SwatchRow, swatchKind } from './swatch-order';

/**
 * `as const` keeps the ids as literal types, from which `SwatchViewId` is derived. Each id also
 * becomes a class name of the list, and a new list view has to be added to `isListView` too.
 */
export const SWATCH_VIEWS = [
  { id: 'smallThumb', label: 'Small Thumbnail View' },
  { id: 'mediumThumb', label: 'Medium Thumbnail View' },
  { id: 'largeThumb', label: 'Large Thumbnail View' },
  { id: 'smallList', label: 'Small List View' },
  { id: 'largeList', label: 'Large List View' },
] as const;

export type SwatchViewId = (typeof SWATCH_VIEWS)[number]['id'];

export function isListView(id: SwatchViewId): boolean {
  return id === 'smallList' || id === 'largeList';
}

/** The id of the [None] item. */
export const NONE_ID = '__none';
const KIND_LABELS: Partial<Record<SwatchKind, string>> = {
  process: 'Process color',
  global: 'Global color',
  spot: 'Spot color',
  gradient: 'Gradient',
  pattern: 'Pattern',
};
/** The icons of paints in list views. All other paints are gradients. */
const PAINT_ICONS: Partial<Record<Paint['type'], string>> = { solid: 'square', pattern: 'pattern-swatch' };
/** The distance in pixels at which a press becomes a drag. */
const DRAG_DISTANCE = 5;

export interface SwatchListContent {
  view: SwatchViewId;
  rows: readonly SwatchRow[];
  /**
   * Whether [None] is shown before the rows. A plain click on it calls `onApply` with null.
   */
  offersNone: boolean;
  /** The id of the swatch that matches the focused paint. */
  active: string | null;
  /** The selected ids. Clicks and keys edit this set. */
  selected: Set<string>;
}

export interface SwatchListEvents {
  /**
   * Called after each click or key that chooses an item, when the set of selected ids is already
   * up to date.
   */
  onSelect(): void;
  onApply(swatch: Swatch | null): void;
  /** The selected item was double-clicked. */
  onEdit(): unknown;
  /**
   * Called for Delete and Backspace. No ids are passed, so the handler has to read the selection
   * itself.
   */
  onDelete(): unknown;
  /** Swatches were dropped before another swatch or on a group. */
  onMove(ids: readonly string[], beforeId: string | null, groupId: string | null): void;
}

export interface SwatchList {
  readonly el: HTMLElement;
  render(content: SwatchListContent): void;
  /** Sets the item where keyboard navigation starts. */
  focusOn(id: string | null): void;
}

/** A list of swatches and color groups to apply, select and rearrange. */
export function swatchList(events: SwatchListEvents): SwatchList {
  let content: SwatchListContent = {
    view: 'mediumThumb',
    rows: [],
    offersNone: false,
    active: null,
    selected: new Set(),
  };
  // The order of the map is the order on screen. Ranges, arrow keys and `elements` rely on it.
  let items = new Map<string, { el: HTMLElement; row: SwatchRow | null }>();
  // The item that was last chosen or reached by key. It is the start of a Shift range and the tab
  // stop after the next `render`.
  let focusId: string | null = null;
  /** Whether the next click ends a drag and has to be ignored. */
  let dragged = false;

  // Ctrl or Cmd toggles one id, Shift adds a range, and a plain choice replaces the selection. The
  // chosen item then becomes the start of the next range.
  const toggleSelect = (id: string, { metaKey, ctrlKey, shiftKey }: MouseEvent | KeyboardEvent): void => {
    const { selected } = content;
    // [None] cannot be part of a range.
    const ids = [...items.keys()].filter(each => each !== NONE_ID);
    if (metaKey || ctrlKey) {
      if (!selected.delete(id)) selected.add(id);
    } else if (shiftKey && focusId) {
      // With the items a, b, c and d, focus on b and a Shift click on d, the ends are 1 and 3 and
      // b, c and d are added. If the focused item is not in the list, its index of -1 sorts first
      // and nothing is added.
      const ends = [ids.indexOf(focusId), ids.indexOf(id)].toSorted((a, b) => a - b);
      if (ends[0] >= 0) for (const each of ids.slice(ends[0], ends[1] + 1)) selected.add(each);
    } else {
      selected.clear();
      if (id !== NONE_ID) selected.add(id);
    }
    focusId = id;
  };
  const choose = (id: string, event: MouseEvent | KeyboardEvent): void => {
    const row = items.get(id)?.row;
    toggleSelect(id, event);
    const extended = event.metaKey || event.ctrlKey || event.shiftKey;
    // Groups have no paint to apply, and a click with a modifier key only changes the selection.
    // [None] has no row and so applies null.
    if (row?.kind !== 'group' && !extended) events.onApply(row?.swatch ?? null);
    events.onSelect();
  };

  // Follows a press of the main button until it is released. [None] can be neither dragged nor
  // dropped on.
  const press = (press: PointerEvent, id: string): void => {
    if (press.button !== 0 || id === NONE_ID) return;
    // Also cleared here, because a drag that ends elsewhere may not be followed by a click on this
    // item.
    dragged = false;
    let target: string | null = null;
    let dragging = false;
    const mark = (next: string | null): void => {
      if (target) items.get(target)?.el.classList.remove('drop');
      target = next;
      if (target) items.get(target)?.el.classList.add('drop');
    };
    followPointer(
      items.get(id)!.el,
      press,
      event => {
        // Once set, this stays true even if the pointer returns to its start. A move by 3 and 4
        // pixels is exactly 5 and not yet a drag, one by 4 and 4 is about 5.7 and starts it.
        dragging ||= Math.hypot(event.clientX - press.clientX, event.clientY - press.clientY) > DRAG_DISTANCE;
        if (!dragging) return;
        el.classList.add('dragging');
        const under = document
          .elementFromPoint(event.clientX, event.clientY)
          ?.closest<HTMLElement>('[data-id]');
        // Elements with a `data-id` outside this list are no targets.
        const over = under && el.contains(under) ? under.dataset.id! : null;
        mark(over === NONE_ID ? null : over);
      },
      ({ type }) => {
        // Read before `mark(null)` clears the target. Without a drag it is null, so a mere click
        // drops nothing.
        const before = target;
        const row = before ? items.get(before)?.row : null;
        mark(null);
        el.classList.remove('dragging');
        // A release over the item where the press began still counts as a click.
        dragged = dragging && before !== id;
        // Scrolling by touch cancels the pointer.
        if (type !== 'pointercancel' && row) drop(id, row);
      },
    );
  };
  /** Moves the dragged swatch, or all selected swatches if it is one of them. */
  const drop = (id: string, onto: SwatchRow): void => {
    const { selected } = content;
    // Leaves out selected groups and ids that have no row in the current list, such as swatches
    // hidden by a filter.
    const moved = (selected.has(id) ? [...selected] : [id]).filter(
      each => items.get(each)?.row?.kind === 'swatch',
    );
    const isGroup = onto.kind === 'group';
    // A swatch cannot be placed before itself or before another one that moves along.
    if (!moved.length || (!isGroup && moved.includes(onto.swatch.id))) return;
    // Dragging an unselected swatch makes it the whole selection, so that the selection matches
    // what is moved.
    if (!selected.has(id)) {
      selected.clear();
      selected.add(id);
    }
    // On a group there is no swatch to insert before. On a swatch, the moved ones also take over
    // its group, or null if it has none.
    if (isGroup) events.onMove(moved, null, onto.group.id);
    else events.onMove(moved, onto.swatch.id, onto.swatch.group ?? null);
  };

  const onKey = (event: KeyboardEvent): void => {
    const ids = [...items.keys()];
    // Keys count only while an item itself has the focus.
    const at = ids.findIndex(id => items.get(id)!.el === document.activeElement);
    if (at < 0) return;
    const goal = itemByKey(event.key, at, ids.length, itemsPerLine(elements()));
    if (goal !== null) {
      // Moving the focus does not select anything. The id is kept so that the next `render` can
      // find the item again.
      focusId = ids[goal];
      const next = items.get(focusId)!.el;
      setTabStop(elements(), next);
      next.focus();
    } else if (event.key === 'Enter' || event.key === ' ') choose(ids[at], event);
    else if (event.key === 'Delete' || event.key === 'Backspace') events.onDelete();
    else return;
    // Other keys stay available as shortcuts, such as Undo.
    event.preventDefault();
    // Keeps a handled key from also running a shortcut further up the page.
    event.stopPropagation();
  };
  const elements = (): HTMLElement[] => [...items.values()].map(item => item.el);

  // Builds the option for a row, or for [None] if the row is null. The tooltip is left out where
  // the name is visible, in lists and for groups.
  const item = (id: string, name: string, row: SwatchRow | null): HTMLElement => {
    const swatch = row?.kind === 'swatch' ? row.swatch : null;
    const isGroup = row?.kind === 'group';
    const kind = swatch && swatchKind(swatch);
    const mark = kind === 'spot' ? ' (Spot)' : kind === 'global' ? ' (Global)' : '';
    const list = isListView(content.view);
    return buildElement(
      'div',
      {
        class: ['swatch-item', isGroup && 'group', kind, swatch?.group && 'grouped']
          .filter(Boolean)
          .join(' '),
        role: 'option',
        'aria-label': isGroup ? `Color group ${name}` : `${name}${mark}`,
        'data-id': id,
        'data-tip': !list && !isGroup && `${name}${mark}`,
        onclick: event => {
          // Detect double clicks by `detail`: the first click may replace this element, and then no dblclick
          // event is fired.
          if (event.detail === 2 && id !== NONE_ID) events.onEdit();
          else if (!dragged) choose(id, event);
          // Reset after each click, so that a drag swallows one click and no more.
          dragged = false;
        },
        onpointerdown: event => press(event, id),
      },
      isGroup ? icon('folder', 14) : paintSwatch(swatch?.paint),
      (list || isGroup) && buildElement('span.swatch-item-name', name),
      list &&
        swatch &&
        buildElement(
          'span.swatch-item-kind',
          content.view === 'largeList' && KIND_LABELS[swatchKind(swatch)],
          icon(PAINT_ICONS[swatch.paint.type] ?? 'paint-gradient', 12),
        ),
    );
  };

  const el = buildElement('div.swatch-list', {
    role: 'listbox',
    'aria-label': 'Swatches',
    'aria-multiselectable': 'true',
    onkeydown: onKey,
  });
  return {
    el,
    render(next) {
      // Read before the children are replaced, because a removed element loses the focus.
      const hadFocus = el.contains(document.activeElement);
      // The content of an item depends on the view, so elements are reused only while the view
      // stays the same. This has to be compared before `content` is overwritten.
      const before = next.view === content.view ? items : null;
      content = next;
      items = new Map();
      const add = (id: string, name: string, row: SwatchRow | null) => {
        const old = before?.get(id);
        const shown = old && isSameItem(old.row, row) ? old.el : item(id, name, row);
        // Set on reused elements too, because the active and selected state can change while the
        // row does not.
        shown.classList.toggle('active', id === next.active);
        shown.ariaCurrent = String(id === next.active);
        shown.ariaSelected = String(next.selected.has(id));
        items.set(id, { el: shown, row });
      };
      if (next.offersNone) add(NONE_ID, '[None]', null);
      for (const row of next.rows) {
        const { id, name } = row.kind === 'group' ? row.group : row.swatch;
        add(id, name, row);
      }
      el.className = `swatch-list ${isListView(next.view) ? 'lines' : 'thumbs'} ${next.view}`;
      // The children are replaced only if an element or the order differs, so a mere change of
      // selection leaves them in place.
      const shown = elements();
      if (!shown.length) el.replaceChildren(buildElement('p.panel-note', 'No swatches match.'));
      else if (shown.length !== el.children.length || shown.some((each, i) => each !== el.children[i]))
        el.replaceChildren(...shown);
      // Falls back to the first item if the focused one is unset or no longer listed, so that the
      // list can still be reached with Tab.
      const stop = (focusId && items.get(focusId)?.el) || shown[0];
      setTabStop(shown, stop);
      if (hadFocus) stop?.focus({ preventScroll: true });
    },
    // Only stores the id. The tab stop moves with the next `render`.
    focusOn(id) {
      focusId = id;
    },
  };
}

/**
 * Returns whether an element can be reused, which matters with thousands of swatches. Pattern swatches are
 * always rebuilt, because their tiles may have changed.
 */
function isSameItem(before: SwatchRow | null, now: SwatchRow | null): boolean {
  // Swatches are compared by identity, so a changed swatch has to arrive as a new object to be
  // redrawn. For groups the name is enough, as it is all that their items show.
  if (before?.kind === 'swatch' && now?.kind === 'swatch')
    return before.swatch === now.swatch && now.swatch.paint?.type !== 'pattern';
  if (before?.kind === 'group' && now?.kind === 'group') return before.group.name === now.group.name;
  return before === now;
}
