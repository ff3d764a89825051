import type { App } from './app';
import { renderStartScreen } from './start-screen';

/** Installs the start screen. Other features wrap `renderHome` to add sections. */
export function installHome(app: App): void {
  app.renderHome = host => renderStartScreen(app, host);
}
