import type { Editor } from '../../core/editor/editor';

/** What one window shows of the plates. */
export interface SeparationsOptions {
  on: boolean;
  /** Ids of plates. */
  hidden: readonly string[];
  /** List only the spot inks that the artwork uses. */
  usedOnly: boolean;
  /** Show a plate in gray when no other is shown. */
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
