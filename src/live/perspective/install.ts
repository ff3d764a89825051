import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import { framedTextLayouts } from '../../core/live/framed-texts';
import { registerLiveKind } from '../../core/live/live-kinds';
import { pathEffectState } from '../../core/live/path-effects';
import { overlayPainters } from '../../core/render/canvas-hooks';
import type { App } from '../../shell/app/app';
import { addIcons } from '../../shell/ui/icons';
import { lazyTool } from '../../tools/base/lazy-tool';
import { shapeDrawHooks } from '../../tools/drawing/drawing-plane';
import { docPerspectiveGrid } from './document-grid';
import { perspectiveDrawPlane } from './draw-on-plane';
import { PERSPECTIVE_COMMANDS } from './perspective-commands';
import { isPerspectiveAttachment } from './perspective-group';
import { perspectiveViewState } from './view-state';

const artwork = artworkModule(() => import('./perspective-artwork'));

/** Installs drawing in perspective: the grid of a document, and art that lies on its planes. */
export function installPerspective(app: App): void {
  addIcons(ICONS);
  registerLiveKind('perspective', {
    label: '<Perspective>',
    icon: 'perspective-plane',
    test: isPerspectiveAttachment,
    ownSpace: true,
    deps: (doc, node) => [
      docPerspectiveGrid(doc),
      doc.root.patterns,
      pathEffectState(),
      ...framedTextLayouts(doc, node),
    ],
    generate: (doc, node) => now(artwork)?.generatePerspective(doc, node) ?? { items: [] },
    expandArtwork: (doc, node) => now(artwork)?.expandPerspectiveArtwork(doc, node) ?? { items: [] },
    transform(doc, node, ...change) {
      const matrix =
        isPerspectiveAttachment(node) && now(artwork)?.perspectiveTransform(doc, node, ...change);
      return matrix ? { matrix } : null;
    },
    release: (doc, node) => !isPerspectiveAttachment(node) || now(artwork)?.splitPerspectiveGroup(doc, node),
  });
  registerTools(app);
  app.commands.register(PERSPECTIVE_COMMANDS);
  const overlay = loadOnce(
    () => import('./perspective-overlay'),
    () => app.editor?.emit('overlay'),
  );
  app.own(
    plug(shapeDrawHooks, perspectiveDrawPlane),
    plug(overlayPainters, (context, editor) => {
      if (overlay.value) {
        overlay.value.drawPerspectiveGrid(context, editor);
        overlay.value.drawAttachmentOutlines(context, editor);
      } else if (perspectiveViewState(editor).visible) overlay().catch(() => {});
    }),
  );
}

function registerTools(app: App): void {
  app.registerTool(
    lazyTool(
      {
        id: 'perspective-grid',
        label: 'Perspective Grid Tool',
        shortcut: 'Shift+P',
        icon: 'tool-perspective-grid',
        cursor: 'default',
        hint: 'Drag the grid controls to change the grid | Shift-drag a plane control to move its objects | 1-4 pick the plane | Esc hides the grid',
      },
      async () => (await import('./grid-tool')).PerspectiveGridTool,
    ),
  );
}

const ICONS = {
  'tool-perspective-grid': [
    ['path', { d: 'M12 4v16M12 4 3 7.5v9L12 20M12 4l9 3.5v9L12 20' }],
    ['path', { d: 'm12 9.3-9 1.2M12 14.7l-9-1.2M12 9.3l9 1.2M12 14.7l9-1.2' }],
  ],
  'tool-perspective-select': [
    ['path', { d: 'M3 4v16l11-3M3 4l14 3.5V10' }],
    ['path', { d: 'm11 9 3.6 11 2-4.4 4.4-2z', fill: 'currentColor' }],
  ],
  'perspective-plane': [
    ['path', { d: 'M4 4v16l16-4V8z' }],
    ['path', { d: 'M4 12h16M11 5.8v12.4' }],
  ],
} as const;
