import { clamp } from '../../base/numbers';

/** Makes one item reachable with Tab. The others are reached with the arrow keys. */
export function setTabStop(items: readonly HTMLElement[], stop: HTMLElement | undefined): void {
  for (const item of items) item.tabIndex = item === stop ? 0 : -1;
}

/** Returns the number of items in the first row of a grid. */
export function itemsPerLine(items: readonly HTMLElement[]): number {
  const tops = items.map(({ offsetTop }) => offsetTop);
  return Math.max(1, tops.filter(top => top === tops[0]).length);
}

/**
 * Returns the index of the item that an arrow key, Home or End leads to, or null for other keys. `perLine` is
 * the number of items per row.
 */
export function itemByKey(key: string, from: number, count: number, perLine = 1): number | null {
  const goals: Readonly<Record<string, number>> = {
    ArrowLeft: from - 1,
    ArrowRight: from + 1,
    ArrowUp: from - perLine,
    ArrowDown: from + perLine,
    Home: 0,
    End: count - 1,
  };
  return Object.hasOwn(goals, key) ? clamp(goals[key], 0, count - 1) : null;
}

/**
 * Moves the focus and the tab stop by the number of items that `steps` defines for the key. Wraps around at
 * the ends. An infinite step leads to the first or last item.
 */
export function stepFocus(
  event: KeyboardEvent,
  items: readonly HTMLElement[],
  steps: Readonly<Record<string, number>>,
): void {
  const step = steps[event.key];
  const from = items.indexOf(document.activeElement as HTMLElement);
  if (!step || from < 0) return;
  event.preventDefault();
  event.stopPropagation();
  const count = items.length;
  const to = Number.isFinite(step) ? (((from + step) % count) + count) % count : step > 0 ? count - 1 : 0;
  const next = items[to];
  setTabStop(items, next);
  next.focus();
}
