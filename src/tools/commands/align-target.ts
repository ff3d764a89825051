import type { AlignOptions } from '../../editing/operations/align-objects';
import type { App } from '../../shell/app/app';

/** What objects are aligned to: each other, the active artboard, or the one of them that stays in place. */
export type AlignTarget = NonNullable<AlignOptions['to']>;

/** The command that chooses each of them. */
export const ALIGN_TO: Readonly<Record<AlignTarget, string>> = {
  selection: 'align.toSelection',
  key: 'align.toKeyObject',
  artboard: 'align.toArtboard',
};

/** What the align commands align to now: the key object counts only while it is selected. */
export function alignTarget({ alignKey, alignTo, editor }: App): AlignTarget {
  return alignKey && editor?.selection.has(alignKey) ? 'key' : alignTo;
}

/** Chooses what to align to. Without a key object, the topmost selected one becomes it. */
export function setAlignTarget(app: App, target: AlignTarget): void {
  if (target !== 'key') {
    app.alignTo = target;
    setAlignKey(app, null);
  } else if (alignTarget(app) !== 'key') {
    const top = app.editor?.topSelection().at(-1);
    if (!top) return;
    app.alignTo = 'selection';
    setAlignKey(app, top);
  }
}

export function setAlignKey(app: App, id: string | null): void {
  app.alignKey = id;
  app.editor?.emit('overlay');
  app.dock.update();
}
