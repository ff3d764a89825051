import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { addIcons } from '../../shell/ui/icons';

const PANELS = [
  lazyPanel(
    { id: 'characterStyles', title: 'Character Styles', icon: 'letter-text' },
    async () => (await import('./panel/styles-panel')).CharacterStylesPanel,
  ),
  lazyPanel(
    { id: 'paragraphStyles', title: 'Paragraph Styles', icon: 'paragraph-styles' },
    async () => (await import('./panel/styles-panel')).ParagraphStylesPanel,
  ),
];

export function installStylePanels(app: App): void {
  addIcons({
    'paragraph-styles': [
      ['path', { d: 'M7.5 3v9M10 3v9M11.5 3H6a2.75 2.75 0 0 0 0 5.5h1.5' }],
      ['path', { d: 'M15 5h6M15 12h6M3 19h18' }],
    ],
  });
  for (const panel of PANELS) app.registerPanel(panel);
}
