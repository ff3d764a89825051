/*
 * Connects dimensions to the rest of the app: the live kind, the tool, the commands, the
 * properties sections and the hooks for copying, painting, transforming and ending a step. The
 * code that does the work is imported on demand. Hooks that must answer at once read it through
 * now() and accept that it may be missing, whereas the tool, the sections and the options dialog
 * await their imports.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { lateHook, plug } from '../../base/plug';
import { transformedTogether } from '../../core/bounds/transform-hooks';
import { copyHooks } from '../../core/document/copy-subtrees';
import { stepEndings } from '../../core/document/step-endings';
import type { Editor } from '../../core/editor/editor';
import { registerLiveKind } from '../../core/live/live-kinds';
import { onArtwork, overlayPainters } from '../../core/render/canvas-hooks';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import { paintStyleHooks } from '../../editing/operations/paint-style-hooks';
import { keptPaints } from '../../engines/paint/node-paints';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor, onEditor } from '../../shell/commands/conditions';
import { extraSections, lateSection, type PropertiesSection } from '../../shell/panels/properties-section';
import { addIcons } from '../../shell/ui/icons';
import { directSelectionPlugins } from '../../tools/selection/direct-selection-hooks';
import { doubleClickHandlers } from '../../tools/selection/double-click-handlers';
import { DIMENSION_PAINTS } from './dimension-paints';
import { attachToCopies, DIMENSION_KIND_LABELS, type DimensionNode, isDimension } from './dimension-record';

/**
 * Serves the live kind: dependencies, generated artwork and transforms. It is separate from the
 * editing module, which supplies handles, selection commands and styles.
 */
const artwork = artworkModule(() => import('./dimension-kind'));
const editing = artworkModule(() => import('./dimension-editing'));
/**
 * Awaited in openOptions, so unlike the two modules above it needs no fallback.
 */
const options = loadOnce(() => import('./dimension-options'));

/** Installs dimensions, which update when the objects that they measure change. */
export function installDimensions(app: App): void {
  // This and the other constants declared below are read only when the function runs, after the
  // whole module has been evaluated. Calling installDimensions earlier, while the module is still
  // being evaluated, would throw.
  addIcons({ 'tool-dimension': DIMENSION_ICON });
  registerLiveKind('dimension', {
    // An unknown kind gives an empty name and so "< Dimension>"; the replacement removes the gap,
    // which leaves "<Dimension>".
    label: node =>
      `<${DIMENSION_KIND_LABELS[(node as DimensionNode).kind] ?? ''} Dimension>`.replace('< ', '<'),
    typeName: 'Dimension',
    icon: 'tool-dimension',
    test: isDimension,
    // Until the module is present, a dimension reports no dependencies, generates no items and
    // returns null for a transform.
    deps: (doc, node) => now(artwork)?.dimensionDependencies(doc, node as DimensionNode) ?? [],
    generate: (doc, node) => now(artwork)?.generateDimension(doc, node as DimensionNode) ?? { items: [] },
    transformParams: (node, ...how) =>
      now(artwork)?.transformDimension(node as DimensionNode, ...how) ?? null,
  });
  app.registerTool(
    lazyTool(
      {
        id: 'dimension',
        label: 'Dimension Tool',
        icon: 'tool-dimension',
        hint: 'Click two points, then click to place the dimension line | Drag between the points, or press on the last point and drag | Shift constrains to 45°',
      },
      async () => (await import('./dimension-tool')).DimensionTool,
    ),
  );
  app.commands.register(COMMANDS);
  app.own(
    plug(keptPaints, DIMENSION_PAINTS),
    plug(copyHooks, { links: [], detach: () => [], relink: attachToCopies }),
    plug(
      overlayPainters,
      onArtwork((context, editor) => {
        if (editor.selection.size) now(editing)?.dimensionHandlesPainter(context, editor);
      }),
    ),
    plug(
      directSelectionPlugins,
      lateHook(() => now(editing)?.DIMENSION_DIRECT_SELECT_PLUGIN),
    ),
    plug(transformedTogether, (...moved) => now(editing)?.settleMovedDimensions(...moved)),
    plug(stepEndings, (...step) => now(editing)?.keepHolds(...step)),
    // Shown even while the last dimension is still selected, so that users can set up the next one.
    plug(extraSections, {
      id: 'dimension-tool',
      title: 'Dimension Tool',
      noSelection: true,
      when: () => app.toolId === 'dimension',
      build: lateSection(async () => (await import('./dimension-tool-section')).dimensionToolSection),
    }),
    plug(extraSections, DIMENSION_SECTION),
    plug(doubleClickHandlers, ({ target }) => {
      // Returning false without touching the selection declines the double click. Locked
      // dimensions are declined too, as their options must not be opened this way.
      if (!isDimension(target) || app.editor?.doc.isLocked(target.id)) return false;
      // Has to come before the command, which is enabled by the selection and edits whatever is
      // selected. Any other selected dimensions are dropped, so only the clicked one is edited.
      app.editor?.select([target.id]);
      void app.commands.run('dimension.edit');
      return true;
    }),
    plug(paintStyleHooks, {
      of: 'dimensions',
      // The double negation turns a missing module into false, so the caller gets a boolean either
      // way.
      applyStyle: (editor, patch, _, coalesce) =>
        !!now(editing)?.applyDimensionStyle(editor, patch, coalesce),
      commonStyle: (...asked) => now(editing)?.commonDimensionStyle(...asked),
    }),
  );
}

const areAllDimensions = (editor: Editor): boolean => {
  const nodes = editor.selectedNodes();
  // The length check is needed because every() is true for an empty array; without it the section
  // would appear with nothing selected.
  return nodes.length > 0 && nodes.every(isDimension);
};

const DIMENSION_SECTION: PropertiesSection = {
  id: 'dimension',
  title: 'Dimension',
  // One locked object or one object of another type is enough to hide the section.
  when: editor => areAllDimensions(editor) && [...editor.selection].every(id => !editor.doc.isLocked(id)),
  build: lateSection(async () => (await import('./dimension-section')).dimensionSection),
};

/**
 * Empty both when no dimension is selected and while the editing module is missing, so commands
 * that depend on it are disabled in either case.
 */
const selected = ({ editor }: App): readonly DimensionNode[] =>
  now(editing)?.selectedDimensions(editor) ?? [];
const areSelected = (app: App): boolean => selected(app).length > 0;
/**
 * The selection is read after the await, so the dialog gets the dimensions that are selected once
 * its module has loaded, not those selected when the command started.
 */
const openOptions = async (app: App, tool = false) =>
  (await options()).openDimensionOptions(app, { nodes: selected(app), tool });

const COMMANDS: Command[] = [
  {
    id: 'dimension.options',
    label: 'Dimension Options...',
    enabled: hasEditor,
    // Needs only an open document, so the list of nodes passed to the dialog can be empty. The
    // edit command below runs the same code but requires a selected dimension.
    run: app => openOptions(app),
  },
  {
    id: 'dimension.toolOptions',
    label: 'Dimension Tool Options...',
    enabled: hasEditor,
    run: app => openOptions(app, true),
  },
  { id: 'dimension.edit', label: 'Dimension Options...', enabled: areSelected, run: app => openOptions(app) },
  {
    id: 'dimension.detach',
    label: 'Detach from Objects',
    // One attached dimension in the selection is enough.
    enabled: app => selected(app).some(node => now(editing)?.isDimensionAttached(node)),
    run: onEditor(editor => now(editing)?.detachDimensions(editor)),
  },
  {
    id: 'dimension.flipLabel',
    label: 'Flip Label Side',
    enabled: areSelected,
    run: onEditor(editor => now(editing)?.flipDimensionLabels(editor)),
  },
];

const DIMENSION_ICON = [
  ['path', { d: 'M3.5 5v14M20.5 5v14' }],
  ['path', { d: 'M3.5 15h17' }],
  ['path', { d: 'M7 12.5 3.5 15 7 17.5M17 12.5l3.5 2.5-3.5 2.5' }],
  ['path', { d: 'M9 9.5h6' }],
] as const;
