import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';

const PANELS = [
  lazyPanel(
    { id: 'characterStyles', title: 'Character Styles', icon: 'letter-text' },
    async () => (await import('./panel/styles-panel')).CharacterStylesPanel,
  ),
  lazyPanel(
    { id: 'paragraphStyles', title: 'Paragraph Styles', icon: 'pilcrow' },
    async () => (await import('./panel/styles-panel')).ParagraphStylesPanel,
  ),
];

export function installStylePanels(app: App): void {
  for (const panel of PANELS) app.registerPanel(panel);
}
