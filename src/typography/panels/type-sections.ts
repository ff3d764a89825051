import type { App } from '../../shell/app/app';
import type { SectionContent } from '../../shell/panels/properties-section';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton } from '../../shell/ui/small-controls';
import { buildCharacterControls } from './character-controls';
import { buildParagraphControls } from './paragraph-controls';
import type { TypeControls } from './type-control';

export const characterSection = (app: App): SectionContent =>
  withMore(app, buildCharacterControls(app, { compact: true }), 'character');

export const paragraphSection = (app: App): SectionContent =>
  withMore(app, buildParagraphControls(app, { compact: true }), 'paragraph');

/** Adds a button that opens the full panel. */
function withMore(app: App, { el, refresh }: TypeControls, panel: string): SectionContent {
  const more = iconButton('ellipsis', 'More Options', () => app.openPanel(panel));
  return { el: buildElement('div.type-section', el, more), refresh };
}
