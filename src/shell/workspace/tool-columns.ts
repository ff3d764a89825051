import type { App } from '../app/app';
import { icon } from '../ui/icons';
import { oncePerFrame } from '../ui/once-per-frame';

interface ColumnMode {
  columns: 1 | 2 | 3;
  /** Without section labels, and with lower buttons. */
  compact?: boolean;
}

/** What the tool bar tries one after the other until all tools fit the height of the window. */
const TOOLBAR_COLUMN_MODES: readonly ColumnMode[] = [
  { columns: 1 },
  { columns: 2 },
  { columns: 2, compact: true },
  { columns: 3, compact: true },
];

/** Differences this small come from rounding. */
const TOLERANCE = 2;

/** Keeps the tool bar in as few columns as its height allows, or in as many as the user wants. */
export function followToolBarSize(
  app: App,
  { el, area, columnToggle }: { el: HTMLElement; area: HTMLElement; columnToggle: HTMLButtonElement },
): { refit(): void; refitSoon(): void } {
  const overflows = (): boolean => area.scrollHeight > area.clientHeight + TOLERANCE;

  const apply = ({ columns, compact = false }: ColumnMode): void => {
    // The root has them too, since the column of the window is as wide as the bar.
    app.root.classList.toggle('tools-two-col', columns === 2);
    app.root.classList.toggle('tools-three-col', columns === 3);
    el.classList.toggle('compact', compact);
  };
  const refit = (): void => {
    const wanted = app.prefs.get('toolbarColumns');
    const modes: readonly ColumnMode[] =
      wanted === 1 || wanted === 2
        ? [{ columns: wanted }, { columns: wanted, compact: true }]
        : TOOLBAR_COLUMN_MODES;
    const fitting = modes.find(mode => {
      apply(mode);
      return !overflows();
    });
    const { columns } = fitting ?? modes.at(-1)!;
    el.classList.toggle('overflowing', overflows());
    columnToggle.setAttribute('aria-pressed', String(columns > 1));
    columnToggle.replaceChildren(icon(columns > 1 ? 'chevrons-left' : 'chevrons-right', 14));
  };
  const refitSoon = oncePerFrame(refit);

  columnToggle.addEventListener('click', () => {
    const several = columnToggle.getAttribute('aria-pressed') === 'true';
    app.prefs.set('toolbarColumns', several ? 1 : 2);
    refit();
  });
  window.addEventListener('resize', refitSoon, { signal: app.ended });
  new ResizeObserver(refitSoon).observe(area);
  refitSoon();
  return { refit, refitSoon };
}
