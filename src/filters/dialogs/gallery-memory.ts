import { declarePreferences } from '../../core/document/preferences';
import {
  type GalleryEntry,
  galleryEntryParams,
  makeGalleryEntry,
  soundStack,
} from '../../engines/filters/gallery/gallery-stack';
import type { App } from '../../shell/app/app';

type LastValues = Record<string, Record<string, unknown>>;

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The values with which each filter was last applied. */
    pxfxLast: LastValues;
  }
}
declarePreferences({ pxfxLast: {} });

declare module '../../shell/app/app' {
  interface AppExtras {
    /** The last values of each filter in this session, including those from canceled dialogs. */
    pxfxLast?: LastValues;
    /** The filter that was last selected. */
    pxfxLastFilter?: string;
  }
}

/** Returns the last values of each filter. The record can be changed by the caller. */
export function galleryLastParams(app: App): LastValues {
  app.pxfxLast ??= { ...app.prefs.get('pxfxLast') };
  return app.pxfxLast;
}

/** Creates an entry with the last values of a filter. */
export function lastEntryOf(app: App, filter: string): GalleryEntry {
  return makeGalleryEntry(filter, galleryLastParams(app)[filter])!;
}

/** Saves the values of applied filters. */
export function rememberGalleryParams(app: App, stack: readonly GalleryEntry[]): void {
  const last = galleryLastParams(app);
  for (const entry of stack) last[entry.filter] = galleryEntryParams(entry);
  app.prefs.set('pxfxLast', { ...last });
}

/** Returns the initial stack of the dialog: the requested filter, or the first valid stack. */
export function initialGalleryStack(
  app: App,
  focus: string | undefined,
  stacks: readonly unknown[],
): GalleryEntry[] {
  if (focus) return [lastEntryOf(app, focus)];
  const entries = soundStack(stacks.find(stack => Array.isArray(stack)));
  return entries.length ? entries : [lastEntryOf(app, app.pxfxLastFilter ?? 'watercolor')];
}
