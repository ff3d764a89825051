import { loadOnce } from '../../base/load-once';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';

/** The controls of a section. `refresh` updates them for the active document. */
export interface SectionContent {
  el: HTMLElement;
  refresh(): void;
}

/** A section that a feature adds to the Properties panel. */
export interface PropertiesSection {
  id: string;
  title: string;
  build(app: App): SectionContent;
  /** Returns true if the section applies to the current state. */
  when(editor: Editor): unknown;
  /** True if the section contains the options of the current tool. It then replaces the document settings. */
  toolSection?: boolean;
  /** True if the section can be visible without a selection. */
  noSelection?: boolean;
}

/** The sections of all features, in order of installation. Each one is built when it is first shown. */
export const extraSections: PropertiesSection[] = [];

/** Returns a `build` function that loads the section's module when the section is first shown. */
export function lateSection(fetch: () => Promise<(app: App) => SectionContent>): PropertiesSection['build'] {
  const late = loadOnce(fetch);
  return app => {
    const el = buildElement('div', { style: { display: 'contents' } });
    let content: SectionContent | null = null;
    const refresh = (): void => {
      if (!content && late.value) {
        content = late.value(app);
        el.append(content.el);
      }
      if (content) content.refresh();
      else late().then(refresh, () => {});
    };
    return { el, refresh };
  };
}
