/** Lets the Tab key reach one of several controls; the arrow keys lead to the others. */
export function setTabStop(items: readonly HTMLElement[], stop: HTMLElement | undefined): void {
  for (const item of items) item.tabIndex = item === stop ? 0 : -1;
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
