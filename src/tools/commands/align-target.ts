import type { AlignOptions } from '../../editing/operations/align-objects';
import type { App } from '../../shell/app/app';

/** What objects are aligned to: the selection, the active artboard or a key object, which stays in place. */
export type AlignTarget = NonNullable<AlignOptions['to']>;

/** The id of the command that sets each target. */
export const ALIGN_TO: Readonly<Record<AlignTarget, string>> = {
  selection: 'align.toSelection',
  key: 'align.toKeyObject',
  artboard: 'align.toArtboard',
};

/** Returns the current alignment target. A key object only counts while it is selected. */
export function alignTarget({ alignKey, alignTo, editor }: App): AlignTarget {
  return alignKey && editor?.selection.has(alignKey) ? 'key' : alignTo;
}

/** Sets the alignment target. If there is no key object yet, the topmost selected object becomes the key. */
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
