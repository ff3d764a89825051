/*
 * Registers the Attributes panel with its icons and connects the attributes to SVG export and
 * canvas painting. The panel's code sits behind a dynamic import, whereas the SVG writer and the
 * center painter are imported directly, so notes, links and center marks work even if the panel
 * was never opened.
 */
import { plug } from '../../base/plug';
import { lastingFields } from '../../core/document/in-place-of';
import { onArtwork, overlayPainters } from '../../core/render/canvas-hooks';
import { svgPostProcessors } from '../../io/export-hooks';
import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { addIcons, type IconDrawing } from '../../shell/ui/icons';
import { attributesSvgWriter, showCenterPainter } from './attributes-output';

const filled = { fill: 'currentColor', stroke: 'none' };
/**
 * Spread after `filled`, so it differs just in opacity.
 */
const faint = { ...filled, 'fill-opacity': '0.35' };

/**
 * The two fill rule icons show their effect: `fill-evenodd` nests two squares in one path, so the
 * inner one stays a hole, while `fill-nonzero` paints it solid.
 */
const ICONS: Readonly<Record<string, IconDrawing>> = {
  'panel-attributes': [
    ['rect', { x: '4', y: '4', width: '16', height: '16', rx: '2' }],
    ['circle', { cx: '12', cy: '12', r: '1.5', ...filled }],
    ['path', { d: 'M12 4v3M12 17v3M4 12h3M17 12h3' }],
  ],
  'center-point': [
    ['circle', { cx: '12', cy: '12', r: '2', ...filled }],
    ['path', { d: 'M12 3v5M12 16v5M3 12h5M16 12h5' }],
  ],
  'path-cw': [
    ['path', { d: 'M20 12a8 8 0 1 1-3-6.2' }],
    ['path', { d: 'M17 2v4h-4' }],
  ],
  'path-ccw': [
    ['path', { d: 'M4 12a8 8 0 1 0 3-6.2' }],
    ['path', { d: 'M7 2v4h4' }],
  ],
  'fill-nonzero': [
    ['path', { d: 'M4 4h16v16H4z', ...faint }],
    ['rect', { x: '8', y: '8', width: '8', height: '8', ...filled }],
  ],
  'fill-evenodd': [
    ['path', { d: 'M4 4h16v16H4zM8 8v8h8V8z', ...faint, 'fill-rule': 'evenodd' }],
    ['rect', { x: '8', y: '8', width: '8', height: '8' }],
  ],
};

/** Installs the Attributes panel and the display and export of attributes. */
export function installAttributes(app: App): void {
  addIcons(ICONS);
  app.registerPanel(
    lazyPanel(
      { id: 'attributes', title: 'Attributes', icon: 'panel-attributes', shortcut: 'Mod+F11' },
      async () => (await import('./attributes-panel')).AttributesPanel,
    ),
  );
  // `as const` keeps the names as literal types instead of `string`.
  app.own(
    ...(['url', 'imageMap', 'notes'] as const).map(name => plug(lastingFields, name)),
    plug(svgPostProcessors, attributesSvgWriter),
    plug(overlayPainters, onArtwork(showCenterPainter)),
  );
}
