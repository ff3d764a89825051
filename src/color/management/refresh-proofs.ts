import type { App } from '../../shell/app/app';
import { applyProofView } from '../../shell/views/proof-view';

/** Shows everything anew that depends on profiles and proof setups. */
export function refreshProofs(app: App): void {
  applyProofView(app, { refresh: true });
  for (const view of app.views.values()) view.invalidate();
  // Panels tell the inks of colours and the press that they are for. Profiles may come before the window does.
  app.dock?.update();
}
