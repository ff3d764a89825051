import { isExpectedError } from '../../base/user-error';
import type { App } from './app';

/**
 * Shows errors that no command has caught, for example from a panel field in a view-only document. Also
 * refreshes the panels, to revert the rejected value.
 */
export function showExpectedErrors(app: App): void {
  const show = (event: Event, error: unknown): void => {
    if (!isExpectedError(error) || !app.root.isConnected) return;
    event.preventDefault();
    app.notify((error as Error).message, { error: true });
    app.dock.update();
  };
  const untilEnd = { signal: app.ended };
  window.addEventListener('error', event => show(event, event.error), untilEnd);
  window.addEventListener('unhandledrejection', event => show(event, event.reason), untilEnd);
}
