import type { App } from '../../shell/app/app';

/** A section that another feature adds to the Stroke panel. */
export interface StrokeSection {
  id: string;
  build(app: App): { el: HTMLElement; refresh(): void };
}

/** The sections of other features. The panel builds each one once. */
export const extraSections: StrokeSection[] = [];
