import type { App } from '../app/app';
import { icon } from '../ui/icons';
import { oncePerFrame } from '../ui/once-per-frame';

interface ColumnMode {
  columns: 1 | 2 | 3;
  /** Hides the section labels and reduces the height of the buttons. */
  compact?: boolean;
}

/** The layouts of the toolbar. The first one that fits the window height is used. */
const TOOLBAR_COLUMN_MODES: readonly ColumnMode[] = [
  { columns: 1 },
  { columns: 2 },
  { columns: 2, compact: true },
  { columns: 3, compact: true },
];

/** Tolerance for rounding errors, in pixels. */
const TOLERANCE = 2;

/** Keeps the number of toolbar columns as low as the height allows, or as chosen by the user. */
export function followToolBarSize(
  app: App,
  { el, area, columnToggle }: { el: HTMLElement; area: HTMLElement; columnToggle: HTMLButtonElement },
): { refit(): void; refitSoon(): void } {
  const overflows = (): boolean => area.scrollHeight > area.clientHeight + TOLERANCE;

  const apply = ({ columns, compact = false }: ColumnMode): void => {
    // The root element needs the classes, too, for the width of the window column.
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
