import { VersionedSet } from '../core/document/versioned';
import type { App } from '../shell/app/app';

const rows = new WeakMap<App, VersionedSet<string>>();

/** The ids of the rows that are open in the Layers panel, of all documents. */
export function openLayerRows(app: App): VersionedSet<string> {
  let open = rows.get(app);
  if (!open) rows.set(app, (open = new VersionedSet()));
  return open;
}
