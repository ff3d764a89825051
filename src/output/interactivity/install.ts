import { plug } from '../../base/plug';
import { lastingFields } from '../../core/document/in-place-of';
import { svgWriterHooks } from '../../io/export-hooks';
import type { App } from '../../shell/app/app';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { addIcons } from '../../shell/ui/icons';
import { writtenEvents, writtenScripts } from './svg-events';

/** Installs the SVG Interactivity panel, which adds event handlers to exported SVG files. */
export function installSvgInteractivity(app: App): void {
  addIcons({
    'panel-svg-interactivity': [
      ['path', { d: 'M20 10V5a1 1 0 0 0-1-1H5a1 1 0 0 0-1 1v14a1 1 0 0 0 1 1h5' }],
      ['path', { d: 'M9 8 6.5 10.5 9 13M12.5 8l2 2' }],
      ['path', { d: 'm13 13 3 8 1.6-3.4L21 16z' }],
    ],
  });
  app.registerPanel(
    lazyPanel(
      { id: 'svgInteractivity', title: 'SVG Interactivity', icon: 'panel-svg-interactivity' },
      async () => (await import('./svg-interactivity-panel')).SvgInteractivityPanel,
    ),
  );
  app.own(
    plug(lastingFields, 'svgEvents'),
    plug(svgWriterHooks.attrs, writtenEvents),
    plug(svgWriterHooks.head, writtenScripts),
  );
}
