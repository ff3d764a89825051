/*
 * Connects brushes and width profiles to the app: panel, tools, menu, properties sections,
 * commands and the hooks for joining and cutting paths. The panel, the tools and the sections are
 * given as loaders with dynamic imports, so their modules are fetched only when a loader runs.
 * What is imported statically here loads together with this module, which is why the panel class
 * is imported as a type only.
 */
import { plug } from '../base/plug';
import { definitionKinds } from '../core/document/definitions';
import type { Editor } from '../core/editor/editor';
import { lazyTool } from '../editing/gestures/lazy-tool';
import { joinHooks } from '../editing/operations/join-paths';
import { pieceHooks } from '../editing/operations/path-pieces';
import { cutWidths } from '../engines/brushes/cut-stroke';
import { keptPaints } from '../engines/paint/node-paints';
import { extraSections as strokeSections } from '../paint/strokes/stroke-section';
import type { App } from '../shell/app/app';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { extraSections, lateSection } from '../shell/panels/properties-section';
import { BRUSH_COMMANDS, clearWidthPoints } from './brush-commands';
import { registerBrushIcons } from './brush-icons';
import { brushLibrariesMenu } from './brush-library-menu';
import { BRUSH_PAINTS } from './brush-paints';
import { currentBrushIdOf } from './brush-targets';
import { BRUSH_KIND } from './document-brushes';
import { joinedStroke } from './joined-stroke';
import type { BrushesPanel } from './panel/brushes-panel';
import { brushArtwork, registerStrokeKinds } from './stroke-kinds';

/** Installs brushes and width profiles with their panel, tools and commands. */
export function installBrushes(app: App): void {
  registerStrokeKinds();
  registerBrushIcons();
  app.registerPanel(
    lazyPanel({ id: 'brushes', title: 'Brushes', icon: 'brushes', shortcut: 'F5' }, async () => {
      // Must finish before the panel class is handed over, so that the panel is never created
      // ahead of the brush artwork. The Paintbrush waits in the same way; the Width Tool does not
      // need to.
      await brushArtwork();
      return (await import('./panel/brushes-panel')).BrushesPanel;
    }),
  );
  app.registerTool(
    lazyTool(
      {
        id: 'width',
        label: 'Width Tool',
        shortcut: 'Shift+W',
        icon: 'tool-width',
        hint:
          'Drag a stroke to change its width | Alt-drag changes one side | Drag a point’s center to move it | ' +
          'Double-click a point to edit it',
      },
      async () => (await import('./tools/width-tool')).WidthTool,
    ),
  );
  app.registerTool(
    lazyTool(
      {
        id: 'paintbrush',
        label: 'Paintbrush Tool',
        shortcut: 'B',
        icon: 'tool-paintbrush',
        hint:
          'Drag to paint with the current brush | Draw along a selected path to reshape it | ' +
          '[ and ] change the stroke weight | Double-click the tool for options',
        cursor: 'var(--cursor-brush)',
      },
      async () => {
        await brushArtwork();
        return (await import('./tools/brush-paintbrush-tool')).BrushPaintbrushTool;
      },
    ),
  );
  // The menu is built anew on each call, and choosing a library passes its id on to the panel.
  app.menuSources.set('brushLibraries', () => brushLibrariesMenu(app, id => showBrushSource(app, id)));
  app.own(
    plug(strokeSections, {
      id: 'width-profile',
      build: lateSection(async () => (await import('./panel/width-profile-picker')).widthProfileSection),
    }),
    plug(extraSections, {
      id: 'brush-stroke',
      title: 'Brush & Width',
      // Only `undefined` hides the section. A null id still shows it, so a brush can be chosen for
      // strokes that have none. Live groups hide it in either case.
      when: editor => currentBrushIdOf(editor) !== undefined && !hasLiveGroup(editor),
      build: lateSection(async () => (await import('./panel/brush-stroke-section')).brushStrokeSection),
    }),
    plug(definitionKinds, BRUSH_KIND),
    plug(keptPaints, BRUSH_PAINTS),
    plug(joinHooks, joinedStroke),
    plug(pieceHooks, cutWidths),
    // Panels list the libraries and profiles that the user has saved.
    app.prefs.on(
      'change',
      ({ key }) => (key === 'widthProfiles' || key === 'userLibraries:brushes') && app.dock.update(),
    ),
  );
  app.commands.register(BRUSH_COMMANDS);
  clearWidthPoints(app);
  // Redraws the dock whenever the app reports a change of brushes, as the listener above does for
  // saved libraries and profiles.
  app.on('brushes', () => app.dock.update());
}

/** Opens a library in the Brushes panel. */
async function showBrushSource(app: App, sourceId: string): Promise<void> {
  // The panel has to be opened first. Its class loads lazily, so the source can be shown only
  // after `loaded()` has resolved; if the dock has no such panel, nothing more happens.
  app.openPanel('brushes');
  const panel = (await app.dock.panels.get('brushes')?.loaded()) as BrushesPanel | undefined;
  panel?.showSource(sourceId);
}

/**
 * The first callback checks a set of nodes, the second combines the results of several sets: one
 * live group anywhere is enough. `includes(true)` relies on `some` returning real booleans.
 */
function hasLiveGroup(editor: Editor): boolean {
  return editor.summarize(
    'liveGroup',
    'all',
    nodes => nodes.some(({ type, live }) => type === 'group' && live),
    parts => parts.includes(true),
  );
}
