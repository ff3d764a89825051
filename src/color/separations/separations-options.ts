import type { Editor } from '../../core/editor/editor';

/** The separations settings of a window. */
export interface SeparationsOptions {
  on: boolean;
  /** Plate ids. */
  hidden: readonly string[];
  /** Whether only used spot inks are listed. */
  usedOnly: boolean;
  /** Whether a single visible plate is shown in gray. */
  single: boolean;
}

declare module '../../core/editor/view-options' {
  interface ViewOptions {
    /** Read through `separationsOptions`. */
    separations?: Partial<SeparationsOptions>;
  }
}

const DEFAULTS: SeparationsOptions = { on: false, hidden: [], usedOnly: true, single: false };

export function separationsOptions({ viewOptions }: Pick<Editor, 'viewOptions'>): SeparationsOptions {
  return { ...DEFAULTS, ...viewOptions.separations };
}

export function setSeparationsOptions(editor: Editor, change: Partial<SeparationsOptions>): void {
  editor.setViewOption('separations', { ...editor.viewOptions.separations, ...change });
}
