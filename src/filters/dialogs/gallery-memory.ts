import { declarePreferences } from '../../core/document/preferences';
import {
  type GalleryEntry,
  galleryValues,
  makeGalleryEntry,
  soundStack,
} from '../../engines/filters/gallery/gallery-stack';
import type { App } from '../../shell/app/app';

type LastValues = Record<string, Record<string, unknown>>;

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The values that each filter of the gallery was last applied with. */
    pxfxLast: LastValues;
  }
}
declarePreferences({ pxfxLast: {} });

declare module '../../shell/app/app' {
  interface AppExtras {
    /** The same with what was tried since, also in dialogs that were cancelled. */
    pxfxLast?: LastValues;
    /** The filter that was chosen last. */
    pxfxLastFilter?: string;
  }
}

/** The values that each filter had last; they may be changed. */
export function galleryLastParams(app: App): LastValues {
  app.pxfxLast ??= { ...app.prefs.get('pxfxLast') };
  return app.pxfxLast;
}

/** A filter as it was used last. */
export function lastEntryOf(app: App, filter: string): GalleryEntry {
  return makeGalleryEntry(filter, galleryLastParams(app)[filter])!;
}

/** Keeps the values of filters that were applied. */
export function rememberGalleryParams(app: App, stack: readonly GalleryEntry[]): void {
  const last = galleryLastParams(app);
  for (const entry of stack) last[entry.filter] = galleryValues(entry);
  app.prefs.set('pxfxLast', { ...last });
}

/** What the dialog starts with: the filter that was asked for, or the first stack that has any. */
export function initialGalleryStack(
  app: App,
  focus: string | undefined,
  stacks: readonly unknown[],
): GalleryEntry[] {
  if (focus) return [lastEntryOf(app, focus)];
  const entries = soundStack(stacks.find(stack => Array.isArray(stack)));
  return entries.length ? entries : [lastEntryOf(app, app.pxfxLastFilter ?? 'watercolor')];
}
