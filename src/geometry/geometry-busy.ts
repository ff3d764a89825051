import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import { markBusy } from '../shell/ui/notices/busy-window';
import './geometry-busy.css';

/** The delay in milliseconds before the notice is shown. */
const PILL_DELAY = 180;

let running = 0;
let timer: ReturnType<typeof setTimeout> | undefined;
let pill: HTMLElement | null = null;

/** Returns whether an operation wrapped in `withGeometryBusy` is running. */
export function geometryBusy(): boolean {
  return running > 0;
}

/**
 * Marks the window as busy while `work` runs and shows a notice if it takes long. Overlapping operations
 * share the first label.
 */
export async function withGeometryBusy<T>(
  app: Pick<App, 'root'>,
  label: string,
  work: () => T | Promise<T>,
): Promise<T> {
  const end = markBusy(app, 'geom-busy');
  if (running++ === 0) timer = setTimeout(() => showPill(label), PILL_DELAY);
  try {
    return await work();
  } finally {
    end();
    if (--running === 0) {
      clearTimeout(timer);
      pill?.remove();
      pill = null;
    }
  }
}

function showPill(label: string): void {
  pill = buildElement(
    'div.busy-notice.geometry-pill',
    { role: 'status', 'aria-live': 'polite' },
    buildElement('span.geometry-spinner', { 'aria-hidden': 'true' }),
    `${label}...`,
  );
  document.body.append(pill);
}
