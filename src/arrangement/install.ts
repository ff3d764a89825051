/*
 * Registers the arrangement tools, panels, commands and Clear handlers with the app. Tools and
 * panels are described by small records with an id, label and icon, while their classes come from
 * dynamic imports, so that code isn't loaded at startup. The rest connects these features to
 * shared state: the dock follows the active tool, and the selection display follows a preference.
 */
import { plug } from '../base/plug';
import { lazyTool } from '../editing/gestures/lazy-tool';
import type { App } from '../shell/app/app';
import { lazyPanel } from '../shell/panels/lazy-panel';
import { extraSections, lateSection } from '../shell/panels/properties-section';
import { clearings } from '../tools/commands/clearings';
import { ARTBOARD_COMMANDS, clearArtboard } from './artboards/artboard-commands';
import { deleteSelectedGuide, selectedGuide } from './guides/guides';
import { installSelectionToolExtensions } from './selection-tool-extensions';
import { RESET_BOUNDING_BOX } from './transform/reset-bounding-box';

/** Installs artboards, guides, alignment and measuring. */
export function installArrangeFeatures(app: App): void {
  app.registerTool(
    lazyTool(
      {
        id: 'artboard',
        label: 'Artboard Tool',
        shortcut: 'Shift+O',
        icon: 'tool-artboard',
        hint: 'Drag to create an artboard | Drag an artboard to move it | Option+Drag to duplicate | Enter for options | Esc to exit',
        ownKeys: ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Delete', 'Backspace'],
      },
      async () => (await import('./artboards/artboard-tool')).ArtboardTool,
    ),
  );
  // The id must stay in step with the Info panel, which compares it with the active tool to decide
  // whether to show the measured line.
  app.registerTool(
    lazyTool(
      {
        id: 'measure',
        label: 'Measure Tool',
        icon: 'tool-measure',
        hint: 'Drag to measure the distance and angle between two points | Shift constrains to 45 degrees',
      },
      async () => (await import('./measuring/measure-tool')).MeasureTool,
    ),
  );
  app.registerPanel(
    lazyPanel(
      { id: 'align', title: 'Align', icon: 'align-hcenter', shortcut: 'Shift+F7' },
      async () => (await import('./align/align-panel')).AlignPanel,
    ),
  );
  app.registerPanel(
    lazyPanel(
      { id: 'artboards', title: 'Artboards', icon: 'tool-artboard' },
      async () => (await import('./artboards/artboards-panel')).ArtboardsPanel,
    ),
  );
  // The Measure tool looks this panel up and opens it by its id.
  app.registerPanel(
    lazyPanel(
      { id: 'info', title: 'Info', icon: 'info' },
      async () => (await import('./measuring/info-panel')).InfoPanel,
    ),
  );
  app.registerPanel(
    lazyPanel(
      { id: 'navigator', title: 'Navigator', icon: 'compass' },
      async () => (await import('./navigator/navigator-panel')).NavigatorPanel,
    ),
  );
  app.registerPanel(
    lazyPanel(
      { id: 'transform', title: 'Transform', icon: 'scaling', shortcut: 'Shift+F8' },
      async () => (await import('./transform/transform-panel')).TransformPanel,
    ),
  );
  app.own(
    plug(extraSections, {
      id: 'artboard-controls',
      title: 'Artboard',
      noSelection: true,
      // While no tool is set, the comparison is simply false.
      when: editor => editor.tool?.id === 'artboard',
      build: lateSection(async () => (await import('./artboards/artboard-controls')).artboardControlsSection),
    }),
  );
  app.commands.register([...ARTBOARD_COMMANDS, RESET_BOUNDING_BOX]);
  installSelectionToolExtensions(app);
  clearGuidesAndArtboards(app);
  // Some panels depend on the active tool.
  app.on('tool', () => app.dock.update());
  // The preference changes all displayed bounds.
  app.own(app.prefs.on('change', ({ key }) => key === 'previewBounds' && app.editor?.emit('selection')));
}

/**
 * Makes Clear delete the selected guide, or the active artboard while its tool is active. Selected objects
 * take precedence.
 */
function clearGuidesAndArtboards(app: App): void {
  // Both conditions serve twice: as the test of whether the entry is chosen, and as the guard
  // inside its own `clear`.
  const onArtboard = ({ editor, toolId }: App) => toolId === 'artboard' && editor && !editor.hasSelection();
  // `selectedGuide` returns null as soon as any object is selected, which is what gives objects
  // precedence here.
  const onGuide = ({ editor }: App) => editor && selectedGuide(editor);
  app.own(
    plug(clearings, {
      of: 'artboards',
      isChosen: onArtboard,
      // A null or undefined result becomes true, so a clearing that ran can be told from one whose
      // condition failed.
      clear: app => onArtboard(app) && (clearArtboard(app) ?? true),
    }),
    plug(clearings, {
      of: 'guides',
      isChosen: onGuide,
      // `deleteSelectedGuide` returns nothing, so this gives true whenever it ran. The guard has
      // just proved that there is an editor, which the assertion relies on.
      clear: app => onGuide(app) && (deleteSelectedGuide(app.editor!) ?? true),
    }),
  );
}
