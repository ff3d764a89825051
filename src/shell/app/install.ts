import type { App } from './app';
import { renderStartScreen } from './start-screen';

/** Makes the start screen the `App`'s; later features wrap it to add their own sections. */
export function installHome(app: App): void {
  app.renderHome = host => renderStartScreen(app, host);
}
