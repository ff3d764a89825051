import { VersionedSet } from '../core/document/versioned';
import type { App } from '../shell/app/app';

const rows = new WeakMap<App, VersionedSet<string>>();

/** Returns the ids of the expanded rows in the Layers panel, for all documents. */
export function openLayerRows(app: App): VersionedSet<string> {
  let open = rows.get(app);
  if (!open) rows.set(app, (open = new VersionedSet()));
  return open;
}
