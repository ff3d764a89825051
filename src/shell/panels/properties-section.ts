import type { Editor } from '../../core/editor/editor';
import type { App } from '../app/app';

/** A section that a feature adds to the Properties panel. */
export interface PropertiesSection {
  id: string;
  title: string;
  build(app: App): { el: HTMLElement; refresh(): void };
  /** Whether the section applies now. */
  when(editor: Editor): unknown;
  /** The section stands for the current tool's options and replaces the document settings. */
  toolSection?: boolean;
  /** The section may show while nothing is selected. */
  noSelection?: boolean;
}

/** The sections of features, in the order of their installation. The panel builds them once, when it is first shown. */
export const extraSections: PropertiesSection[] = [];
