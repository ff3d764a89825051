import { getOrMake } from '../base/get-or-make';
import { VersionedSet } from '../core/document/versioned';
import type { App } from '../shell/app/app';

const rows = new WeakMap<App, VersionedSet<string>>();

/** Returns the ids of the expanded rows in the Layers panel, for all documents. */
export function openLayerRows(app: App): VersionedSet<string> {
  return getOrMake(rows, app, () => new VersionedSet());
}
