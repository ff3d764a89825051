import { clamp } from '../../base/numbers';

/** Lets the Tab key reach one of several controls; the arrow keys lead to the others. */
export function setTabStop(items: readonly HTMLElement[], stop: HTMLElement | undefined): void {
  for (const item of items) item.tabIndex = item === stop ? 0 : -1;
}

/** How many of a list's items stand beside each other, by its first line. */
export function itemsPerLine(items: readonly HTMLElement[]): number {
  const tops = items.map(({ offsetTop }) => offsetTop);
  return Math.max(1, tops.filter(top => top === tops[0]).length);
}

/**
 * Which of a list's items an arrow key, Home or End leads to from another one, not past the ends; null for other keys.
 * `perLine` of them stand beside each other.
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
 * Moves the focus, and the tab stop with it, by as many places as `steps` says for the pressed key. Past the ends
 * it goes on at the other side; an infinite step leads to the first or last item.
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
  const next = items[to]!;
  setTabStop(items, next);
  next.focus();
}
