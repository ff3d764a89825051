import type { App } from '../shell/app/app';

/** Notifies the user of warnings about differences between an exported file and the canvas. */
export function announceWritten(app: App, warnings: readonly string[]): void {
  if (warnings.length) app.notify([...new Set(warnings)].join(' '), { timeout: 6000 });
}
