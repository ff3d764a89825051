import type { App } from '../shell/app/app';

/** Tells what a file shows otherwise than the canvas. */
export function announceWritten(app: App, warnings: readonly string[]): void {
  if (warnings.length) app.notify([...new Set(warnings)].join(' '), { timeout: 6000 });
}
