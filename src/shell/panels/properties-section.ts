import { loadOnce } from '../../base/load-once';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';
import { buildElement } from '../ui/build-element';

/** The controls of a section; `refresh` brings them up to the active document. */
export interface SectionContent {
  el: HTMLElement;
  refresh(): void;
}

/** A section that a feature adds to the Properties panel. */
export interface PropertiesSection {
  id: string;
  title: string;
  build(app: App): SectionContent;
  /** Whether the section applies now. */
  when(editor: Editor): unknown;
  /** The section stands for the current tool's options and replaces the document settings. */
  toolSection?: boolean;
  /** The section may show while nothing is selected. */
  noSelection?: boolean;
}

/** The sections of features, in the order of their installation. The panel builds each once, when it is first shown with it. */
export const extraSections: PropertiesSection[] = [];

/** The `build` of a section whose controls are fetched when it is first shown. */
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
