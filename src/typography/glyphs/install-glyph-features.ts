/*
 * Adds two icons when the module is loaded and registers the Glyphs and OpenType panels on
 * request. The class of each panel is imported inside a callback, so its code isn't part of this
 * module's static imports.
 */
import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { addIcons } from '../../shell/ui/icons';

// The keys have to match the `icon` values in `PANELS`.
addIcons({
  opentype: [
    ['ellipse', { cx: '7.5', cy: '12', rx: '5', ry: '6.5' }],
    ['path', { d: 'M14 5.5h8M18 5.5v13' }],
  ],
  glyphs: [
    ['path', { d: 'M3 3h18v18H3zM12 3v18M3 12h18', 'stroke-width': '1.5' }],
    ['path', { d: 'm5.5 9.5 2-4.5 2 4.5M14.5 5.5h4M16.5 5.5v4', 'stroke-width': '1.25' }],
    ['path', { d: 'M9 14.5H6.5v4H9M18.5 14.5l-4 4M14.5 14.5l4 4', 'stroke-width': '1.25' }],
  ],
});

const PANELS = [
  lazyPanel(
    { id: 'glyphs', title: 'Glyphs', icon: 'glyphs' },
    async () => (await import('./glyphs-panel')).GlyphsPanel,
  ),
  lazyPanel(
    { id: 'openType', title: 'OpenType', icon: 'opentype', shortcut: 'Alt+Shift+Mod+T' },
    async () => (await import('../opentype/opentype-panel')).OpenTypePanel,
  ),
];

export function installGlyphFeatures(app: App): void {
  for (const panel of PANELS) app.registerPanel(panel);
}
