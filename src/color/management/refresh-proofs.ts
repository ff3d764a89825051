import type { App } from '../../shell/app/app';
import { applyProofView } from '../../shell/views/proof-view';

/** Redraws everything that depends on profiles and proof settings. */
export function refreshProofs(app: App): void {
  applyProofView(app, { refresh: true });
  for (const view of app.views.values()) view.invalidate();
  // Panels show ink values. The dock may not exist yet.
  app.dock?.update();
}
