/*
 * Registers the two slice tools and the slice commands, and plugs slices into clearing, artboards
 * and overlay painting. The code of the tools and of the overlay sits behind dynamic imports, so
 * it loads when it is first needed. Painting connects the two sides: a document with slices starts
 * the import of the overlay, and later paints use the loaded module.
 */
import { loadOnce } from '../../../base/load-once';
import { plug } from '../../../base/plug';
import { artboardCompanions } from '../../../core/document/artboard-companions';
import { overlayPainters } from '../../../core/render/canvas-hooks';
import { groundFields } from '../../../core/render/screen/interaction';
import { lazyTool } from '../../../editing/gestures/lazy-tool';
import type { App } from '../../../shell/app/app';
import { eachEditor } from '../../../shell/app/each-editor';
import { addIcons } from '../../../shell/ui/icons';
import { clearSlices, SLICE_COMMANDS } from './slice-commands';
import { leaveSlicesWithObjects } from './slice-selection';
import { docSlices } from './slices';
import { slicesOnArtboard } from './slices-on-artboard';

/** Installs slices, which divide artwork into the images of a web page, and the Save for Web command. */
export function installSlices(app: App): void {
  addIcons({
    'tool-slice-select': [
      ['rect', { x: '3', y: '3', width: '14', height: '14', 'stroke-dasharray': '3 2.5' }],
      ['path', { d: 'm11 10 3.6 11 2-4.4 4.4-2z', fill: 'currentColor' }],
    ],
  });
  app.registerTool(
    lazyTool(
      {
        id: 'slice',
        label: 'Slice Tool',
        shortcut: 'Shift+K',
        icon: 'tool-slice',
        hint: 'Drag to make a slice | Shift for a square | Option draws from the center',
      },
      async () => (await import('./slice-tool')).SliceTool,
    ),
  );
  app.registerTool(
    lazyTool(
      {
        id: 'slice-select',
        label: 'Slice Selection Tool',
        icon: 'tool-slice-select',
        hint: 'Click a slice to select it | Shift adds to the selection | Drag to move | Drag handles to resize | Double-click for options',
        cursor: 'default',
      },
      async () => (await import('./slice-selection-tool')).SliceSelectionTool,
    ),
  );
  app.commands.register(SLICE_COMMANDS);
  clearSlices(app);
  eachEditor(app, leaveSlicesWithObjects);
  // The second callback asks for another overlay paint, because the paint that started the import
  // had nothing to draw with.
  const overlay = loadOnce(
    () => import('./slice-overlay'),
    () => app.editor?.emit('overlay'),
  );
  app.own(
    plug(artboardCompanions, slicesOnArtboard),
    plug(groundFields, 'slices'),
    plug(overlayPainters, (context, editor) => {
      // A painter can't wait for an import, so a paint without the module draws no slices and
      // merely starts loading it. A document without slices doesn't start it. The empty catch
      // keeps a failed import from becoming an unhandled rejection.
      if (overlay.value) overlay.value.drawSliceOverlay(context, editor);
      else if (docSlices(editor.doc).length) overlay().catch(() => {});
    }),
  );
}
