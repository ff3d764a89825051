import type { App } from '../../shell/app/app';

/** A section that another feature adds to the panel's options. */
export interface StrokeSection {
  id: string;
  build(app: App): { el: HTMLElement; refresh(): void };
}

/** The sections of features. The panel builds each once, when it is first shown with it. */
export const extraSections: StrokeSection[] = [];
