/*
 * Connects the perspective grid and the art on its planes to the app: a live object kind, two
 * tools, commands, a preset menu and hooks into drawing, the clipboard, artboards and selection.
 * The larger modules are imported dynamically, so what is registered here must also give an answer
 * before they arrive, such as empty artwork or unchanged ids. Painting a visible grid starts
 * loading the overlay module, and the plane widget is loaded and created when a grid is first
 * shown. Double-clicks and the isolation command are intercepted for perspective groups.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { lateHook, plug } from '../../base/plug';
import { artboardCompanions, artboardCopies } from '../../core/document/artboard-companions';
import { framedTextLayouts } from '../../core/live/framed-texts';
import { registerLiveKind } from '../../core/live/live-kinds';
import { pathEffectState } from '../../core/live/path-effects';
import { onArtwork, overlayPainters } from '../../core/render/canvas-hooks';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import { clipboardHooks } from '../../editing/operations/clipboard-hooks';
import type { App } from '../../shell/app/app';
import { objectKinds } from '../../shell/panels/object-kinds';
import { addIcons } from '../../shell/ui/icons';
import { isolationCandidate } from '../../tools/commands/isolation-commands';
import { shapeDrawHooks } from '../../tools/drawing/drawing-plane';
import { directSelectionPlugins } from '../../tools/selection/direct-selection-hooks';
import { doubleClickHandlers } from '../../tools/selection/double-click-handlers';
import { docPerspectiveGrid } from './document-grid';
import { perspectiveDrawPlane } from './draw-on-plane';
import { PERSPECTIVE_COMMANDS, presetMenu } from './perspective-commands';
import { isPerspectiveAttachment } from './perspective-group';
import type { PlaneWidget } from './plane-widget';
import { onPerspectiveViewChange, perspectiveViewState } from './view-state';

declare module '../../shell/app/app' {
  interface AppExtras {
    /** The widget that selects the active plane, created when a grid is first shown. */
    perspectiveWidget?: PlaneWidget;
  }
}

/**
 * Shared by the live kind and several hooks below. `now(artwork)` can yield nothing, so each use
 * needs a fallback or must cope with undefined.
 */
const artwork = artworkModule(() => import('./perspective-artwork'));

/** Tools that move objects with the pointer, and so need the page coordinates of whole perspective groups. */
const WHOLE_OBJECT_TOOLS: ReadonlySet<string> = new Set([
  'selection',
  'perspective-select',
  'free-transform',
  'rotate',
  'reflect',
  'scale',
  'shear',
]);

/** Installs the perspective grid and art attached to its planes. */
export function installPerspective(app: App): void {
  addIcons(ICONS);
  registerLiveKind('perspective', {
    label: '<Perspective>',
    icon: 'perspective-plane',
    test: isPerspectiveAttachment,
    ownSpace: true,
    dependsOnPlace: true,
    textCommand: 'perspective.editText',
    // Lists what the projected art depends on besides its own node. The document grid, for
    // example, can change while the record of a group stays the same.
    deps: (doc, node) => [
      docPerspectiveGrid(doc),
      doc.root.patterns,
      pathEffectState(),
      ...framedTextLayouts(doc, node),
    ],
    // Draws nothing until the artwork module is there.
    generate: (doc, node) => now(artwork)?.generatePerspective(doc, node) ?? { items: [] },
    expandArtwork: (doc, node) => now(artwork)?.expandPerspectiveArtwork(doc, node) ?? { items: [] },
    // Three cases end as null: a node that isn't a perspective group, a module that hasn't loaded,
    // and a group without art to measure.
    transform: (doc, node, ...change) =>
      (isPerspectiveAttachment(node) && now(artwork)?.transformAttachment(doc, node, ...change)) || null,
    // A node of another kind counts as released and is left untouched.
    release: (doc, node) => !isPerspectiveAttachment(node) || now(artwork)?.ungroupPerspective(doc, node),
  });
  registerTools(app);
  showPlaneWidget(app);
  app.commands.register(PERSPECTIVE_COMMANDS);
  stayOutside(app);
  app.menuSources.set('perspectivePresets', presetMenu);
  // The second function asks for a repaint of the overlay, because the painters below draw no grid
  // or outlines while the module is absent.
  const overlay = loadOnce(
    () => import('./perspective-overlay'),
    () => app.editor?.emit('overlay'),
  );
  // Switching to one of these tools replaces a partial selection with whole groups. Before the
  // overlay module has loaded, this does nothing.
  app.on('tool', () => {
    if (app.editor && WHOLE_OBJECT_TOOLS.has(app.toolId)) overlay.value?.selectWholeGroups(app.editor);
  });
  // Hooks whose value comes from a dynamic module are wrapped in `lateHook` with a function, since
  // the value doesn't exist yet at installation. The artboard hooks fall back to a callback that
  // does nothing and to the ids they were given.
  app.own(
    plug(shapeDrawHooks, perspectiveDrawPlane),
    plug(objectKinds, {
      is: isPerspectiveAttachment,
      bar: ({ cmdButton, paints, lock }) => [cmdButton('perspective.release', 'Release'), paints(), lock()],
    }),
    plug(
      clipboardHooks,
      lateHook(() => now(artwork)?.GRID_ON_CLIPBOARD),
    ),
    plug(artboardCompanions, (...board) => now(artwork)?.gridOnArtboard(...board) ?? (() => {})),
    plug(artboardCopies, (doc, ids) => now(artwork)?.releaseOnArtboard(doc, ids) ?? ids),
    plug(
      directSelectionPlugins,
      lateHook(() => overlay.value?.planeDirectSelection),
    ),
    plug(overlayPainters, (context, editor) => {
      // The first paint with a visible grid only starts the import. A failed import is ignored
      // here, so that it can't disturb the other painters; a hidden grid loads nothing.
      if (overlay.value) overlay.value.drawPerspectiveGrid(context, editor);
      else if (perspectiveViewState(editor).visible) overlay().catch(() => {});
    }),
    plug(
      overlayPainters,
      onArtwork((context, editor) => overlay.value?.drawAttachmentOutlines(context, editor)),
    ),
  );
}

/**
 * Prevents isolation mode for perspective groups: anything drawn there would lie flat on the plane and appear
 * elsewhere. A double-click edits their text instead.
 */
function stayOutside(app: App): void {
  // Takes `unknown` and tests the type first, because a missing id must simply count as not
  // attached.
  const isAttached = (id: unknown) =>
    typeof id === 'string' && isPerspectiveAttachment(app.editor?.doc.get(id));
  app.commands.wrap('object.isolate', ({ enabled }) => ({
    enabled: (_, argument) => {
      // An id given with the command wins over the candidate from the current state of the app, so
      // the test applies to the object that would really be isolated.
      const asked = (argument as { id?: string } | undefined)?.id ?? isolationCandidate(app);
      // Perspective groups are refused; for other objects the wrapped `enabled` decides as before.
      return !isAttached(asked) && enabled?.(app, argument);
    },
  }));
  app.own(
    plug(doubleClickHandlers, ({ target }) => {
      // Returning false leaves the double-click to the other handlers.
      if (!isAttached(target.id)) return false;
      // The group is selected first because the command below is run without an id.
      app.editor?.select([target.id]);
      void app.commands.run('perspective.editText');
      return true;
    }),
  );
}

/** Creates the plane widget when a grid is first shown, and keeps it up to date. */
function showPlaneWidget(app: App): void {
  const late = loadOnce(() => import('./plane-widget'));
  const refresh = async (): Promise<void> => {
    // Avoids loading the widget for documents that show no grid. Once it exists, it is refreshed
    // even when the grid is hidden, so that it can follow that change too.
    if (!app.perspectiveWidget && !(app.editor && perspectiveViewState(app.editor).visible)) return;
    const { createPlaneWidget } = late.value ?? (await late());
    // Checked again because of the await above. If two events arrive during the import, both calls
    // get past the first test; the first to resume creates the widget, and the second finds it and
    // just refreshes it.
    if (!app.perspectiveWidget) {
      app.perspectiveWidget = createPlaneWidget(app);
      app.canvasWrap.append(app.perspectiveWidget.el);
    }
    app.perspectiveWidget.refresh();
  };
  // Event handlers don't wait for the promise, so a failed import is caught here instead of
  // becoming an unhandled rejection.
  const follow = () => void refresh().catch(() => {});
  app.on('chrome', follow);
  app.on('active-editor', follow);
  app.own(onPerspectiveViewChange(follow));
}

/**
 * Registers both tools with the data needed to list them, while their classes are imported
 * separately by the functions passed to `lazyTool`.
 */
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
  // This id is also listed in `WHOLE_OBJECT_TOOLS`; a change here must be made there as well.
  app.registerTool(
    lazyTool(
      {
        id: 'perspective-select',
        label: 'Perspective Selection Tool',
        shortcut: 'Shift+V',
        icon: 'tool-perspective-select',
        cursor: 'default',
        hint: 'Drag objects within their plane | Hold 5 to move toward or away from the plane | Option-drag to duplicate | Drag artwork onto the grid to attach it | 1-4 pick the plane',
      },
      async () => (await import('./perspective-selection-tool')).PerspectiveSelectionTool,
    ),
  );
}

/**
 * The keys must match the `icon` names of the two tools and of the live kind. Declaring the
 * constant last works because it is read only when `installPerspective` runs, after the module has
 * been evaluated.
 */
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
