import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import { registerLiveKind } from '../../core/live/live-kinds';
import { onArtwork, overlayPainters } from '../../core/render/canvas-hooks';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import { paintStyleHooks } from '../../editing/operations/paint-style-hooks';
import { keptPaints } from '../../engines/paint/node-paints';
import type { App } from '../../shell/app/app';
import { addIcons } from '../../shell/ui/icons';
import { doubleClickHandlers } from '../../tools/selection/double-click-handlers';
import { FLARE_PAINTS } from './flare-paints';
import { type FlareNode, isFlare } from './flare-record';

const artwork = artworkModule(() => import('./flare-artwork'));
const editing = artworkModule(() => import('./flare-editing'));
const options = loadOnce(() => import('./flare-options'));

/** Installs lens flares with their tool and options. */
export function installFlare(app: App): void {
  addIcons({ 'tool-flare': FLARE_ICON });
  registerLiveKind('flare', {
    label: '<Flare>',
    icon: 'tool-flare',
    test: isFlare,
    generate: (_, node) => now(artwork)?.generateFlare(node as FlareNode) ?? { items: [] },
    transformParams: (node, matrix) => now(artwork)?.transformFlare(node as FlareNode, matrix) ?? null,
  });
  app.registerTool(
    lazyTool(
      {
        id: 'flare',
        label: 'Flare Tool',
        icon: 'tool-flare',
        hint: 'Drag to place a flare, then click to place its rings | Click to enter options | Drag a selected flare’s handles to edit it | Shift constrains the angle',
      },
      async () => (await import('./flare-tool')).FlareTool,
    ),
  );
  app.own(
    plug(keptPaints, FLARE_PAINTS),
    plug(
      overlayPainters,
      onArtwork((context, editor) => {
        if (editor.selection.size) now(editing)?.drawFlareHandles(context, editor);
      }),
    ),
    plug(doubleClickHandlers, ({ target }) => {
      if (!isFlare(target) || app.editor?.doc.isLocked(target.id)) return false;
      void options().then(({ openFlareOptions }) => openFlareOptions(app, target));
      return true;
    }),
    plug(paintStyleHooks, {
      of: 'flares',
      applyStyle: (editor, patch, _, coalesce) => !!now(editing)?.applyFlareColor(editor, patch, coalesce),
      commonStyle: (editor, key) => (key === 'fill' ? now(editing)?.commonFlareFill(editor) : undefined),
    }),
  );
}

const FLARE_ICON = [
  ['circle', { cx: '10', cy: '10', r: '1.75' }],
  ['circle', { cx: '10', cy: '10', r: '4.5', 'stroke-dasharray': '0.1 2.73' }],
  [
    'path',
    {
      d: 'M10 3.5V1.5M10 16.5v2M3.5 10h-2M16.5 10h2M5.4 5.4 4 4M14.6 14.6 16 16M5.4 14.6 4 16M14.6 5.4 16 4',
    },
  ],
  ['circle', { cx: '18.75', cy: '18.75', r: '0.75' }],
  ['circle', { cx: '21.75', cy: '21.75', r: '0.5' }],
] as const;
