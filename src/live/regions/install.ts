/*
 * Connects Paint Regions groups to the rest of the app: rendering, tools, commands, the properties
 * panel and the hooks for paints and styles. The region code itself is behind dynamic imports, and
 * each of them goes through `withEngine`, so that it is handed out only once the geometry engine
 * is ready. Hooks that must answer synchronously use whatever is loaded and otherwise fall back to
 * plain children, null, false or undefined. Commands and tools that need region code can wait, so
 * they await their loaders.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { plug, wrap } from '../../base/plug';
import { registerLiveKind } from '../../core/live/live-kinds';
import { onArtwork, overlayPainters } from '../../core/render/canvas-hooks';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import { groupPaints, paintStyleHooks } from '../../editing/operations/paint-style-hooks';
import { type KeptPaints, keptPaints } from '../../engines/paint/node-paints';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor, onEditor } from '../../shell/commands/conditions';
import { objectKinds } from '../../shell/panels/object-kinds';
import { extraSections, lateSection } from '../../shell/panels/properties-section';
import { addIcons } from '../../shell/ui/icons';
import { clearings } from '../../tools/commands/clearings';
import { eyedropperHooks } from '../../tools/eyedropper/eyedropper-hooks';
import { LIVE_ICONS } from '../live-icons';
import { liveObjects } from '../live-objects';
import { selectedLiveGroups, singleLiveGroup } from '../selected-live-groups';
import { isPaintableSource, isPaintRegions, type PaintRegionsRecord } from './region-records';
import './cursors.css';

/**
 * Hooks reach this module through `now(editing)` or `editing.value`. Both can be undefined before
 * loading ends, which is why each use has `?.`.
 */
const editing = artworkModule(() => withEngine(import('./region-editing')));
/** Also loads `editing`, so that visible regions can be painted. */
const artwork = artworkModule(async () => {
  // Both loads start together, but the artwork module counts as loaded only when `editing` is
  // there too.
  const [drawing] = await Promise.all([withEngine(import('./region-artwork')), editing()]);
  return drawing;
});
/**
 * Loaded on the first command that needs it, and shared by the later ones.
 */
const actions = loadOnce(() => withEngine(import('./region-actions')));
const gapOptions = loadOnce(() => withEngine(import('./gap-options-dialog')));

/** Loads the geometry engine together with a module, because all of these modules need it to find regions. */
async function withEngine<T>(coming: Promise<T>): Promise<T> {
  // The caller has already started the import it passes in, so module and engine load side by
  // side. The module is returned last because its functions may use the engine as soon as they are
  // called. If either load fails, the returned promise rejects.
  const { loadGeometryEngine } = await import('../../engines/geometry/run-geometry');
  await loadGeometryEngine();
  return coming;
}

/** Installs Paint Regions groups, in which the areas between overlapping paths can be filled. */
export function installPaintRegions(app: App): void {
  addIcons(LIVE_ICONS);
  registerLiveKind('paintRegions', {
    label: '<Paint Regions>',
    icon: 'tool-paint-bucket',
    joinsWith: 'children',
    // Until the artwork module is loaded, the group shows its children as they are, without
    // painted regions.
    generate: (doc, node) => now(artwork)?.generatePaintRegions(doc, node) ?? { items: node.children ?? [] },
    expandArtwork: (doc, node) => now(artwork)?.expandedRegions(doc, node) ?? { items: node.children ?? [] },
    // Returns null for other nodes and while the module is missing, which means that there are no
    // changed parameters to offer.
    transformParams: (node, ...how) =>
      isPaintRegions(node) ? (now(artwork)?.transformRegionPaint(node, ...how) ?? null) : null,
  });
  registerTools(app);
  app.commands.register(COMMANDS);
  app.own(
    plug(clearings, {
      of: 'regions',
      // The region selection is checked first, so without one the answer is falsy and the loaded
      // module isn't asked. `clear` repeats the check because it can be called on its own.
      isChosen: ({ editor }) => editor?.regionSelection && editing.value?.resolveRegionSelection(editor),
      clear: ({ editor }) => editor?.regionSelection && editing.value?.clearRegionPaint(editor),
    }),
    plug(objectKinds, liveObjects(isPaintRegions, 'paintRegions.release')),
    plug(keptPaints, REGION_PAINTS),
    plug(
      overlayPainters,
      onArtwork((...painting) => editing.value?.drawRegionOverlay(...painting)),
    ),
    plug(extraSections, {
      id: 'paintRegions',
      title: 'Paint Regions',
      when: editor => singleLiveGroup(editor, isPaintRegions),
      build: lateSection(async () => (await withEngine(import('./regions-section'))).paintRegionsSection),
    }),
    wrap(
      groupPaints,
      'values',
      () => (doc, node, key) =>
        isPaintRegions(node) ? (now(editing)?.regionValues(doc, node, key) ?? null) : null,
    ),
    wrap(
      groupPaints,
      'restyled',
      () =>
        (doc, node, ...how) =>
          isPaintRegions(node) ? (now(editing)?.restyledRegions(doc, node, ...how) ?? null) : null,
    ),
    plug(eyedropperHooks, {
      // These three give undefined until the module is loaded, the same as when there is nothing
      // to offer.
      sample: (...picked) => editing.value?.sampleRegion(...picked),
      apply: (...given) => editing.value?.applyToRegions(...given),
      give: (...given) => editing.value?.giveToRegion(...given),
    }),
    plug(paintStyleHooks, {
      of: 'regions',
      // `!!` turns the undefined of a module that isn't loaded into false, so the caller learns
      // that no region took the style.
      applyStyle: (...patch) => !!editing.value?.applyRegionStyle(...patch),
      commonStyle: (...asked) => editing.value?.regionCommonStyle(...asked),
      changeEach: (...change) => !!editing.value?.changeEachRegion(...change),
      eachValue: (...asked) => editing.value?.eachRegionValue(...asked),
      editedPaints: editor => editing.value?.editedRegionPaints(editor),
    }),
  );
}

/** Lets global swatches and recoloring change the paints of regions. */
const REGION_PAINTS: KeptPaints = {
  // Fills come first, then strokes, and unpainted entries stay in the list as null.
  paints: node =>
    isPaintRegions(node)
      ? [...node.live.faces.map(({ fill }) => fill), ...node.live.edges.map(({ stroke }) => stroke)]
      : [],
  // Keeps the identity of everything that `change` leaves alone. If it returns the same fill
  // object, the entry is reused, and if all entries are reused, the result is null and the node
  // needs no update. An implementation of `change` that returned equal copies would make every
  // node look changed.
  change(node, change) {
    if (!isPaintRegions(node)) return null;
    const { live } = node;
    const faces = live.faces.map(entry => {
      // An entry without a fill skips `change` and keeps its null, so recoloring never adds paint
      // to an empty region.
      const fill = entry.fill && change(entry.fill, 'fill');
      return fill === entry.fill ? entry : { ...entry, fill };
    });
    const edges = live.edges.map(entry => {
      const stroke = entry.stroke && change(entry.stroke, 'stroke');
      return stroke === entry.stroke ? entry : { ...entry, stroke };
    });
    // `map` always makes new arrays, so the entries have to be compared one by one.
    const isSame =
      faces.every((entry, i) => entry === live.faces[i]) &&
      edges.every((entry, i) => entry === live.edges[i]);
    return isSame ? null : { live: { ...live, faces, edges } as PaintRegionsRecord };
  },
};

/**
 * Both tools are registered with their label, shortcut and cursor right away, while their classes
 * are imported later. A shortcut or a cursor must therefore be changed here.
 */
function registerTools(app: App): void {
  app.registerTool(
    lazyTool(
      {
        id: 'paint-bucket',
        label: 'Paint Bucket Tool',
        shortcut: 'K',
        icon: 'tool-paint-bucket',
        hint: 'Click a region to fill it | Shift+Click an edge to stroke it | Double-click to fill across unstroked edges | Option+Click to pick up paint | Left/Right Arrow: swatches',
        cursor: 'var(--cursor-paint-bucket)',
        ownKeys: ['ArrowLeft', 'ArrowRight'],
      },
      async () => (await withEngine(import('./paint-bucket-tool'))).PaintBucketTool,
    ),
  );
  // The cursor is a CSS variable, like that of the bucket; the stylesheet imported above has to be
  // loaded for the tools to show it.
  app.registerTool(
    lazyTool(
      {
        id: 'region-select',
        label: 'Region Selection Tool',
        shortcut: 'Shift+L',
        icon: 'tool-region-select',
        hint: 'Click a region or an edge to select it | Shift+Click to add or remove | Double-click to select connected regions of the same fill | Delete removes paint',
        cursor: 'var(--cursor-region-select)',
      },
      async () => (await withEngine(import('./region-select-tool'))).RegionSelectTool,
    ),
  );
}

/**
 * One selected group is enough, so Release and Expand are also available for several groups or a
 * mixed selection.
 */
const groupIsSelected = ({ editor }: App) => selectedLiveGroups(editor, isPaintRegions).length > 0;

const COMMANDS: Command[] = [
  {
    id: 'paintRegions.make',
    label: 'Make',
    shortcut: 'Alt+Mod+X',
    // One suitable object in the selection is enough. Without an editor the result is undefined,
    // which counts as disabled.
    enabled: ({ editor }) =>
      editor?.topSelection().some(id => isPaintableSource(editor.doc, editor.doc.get(id))),
    // Stops before loading anything if no editor is open.
    run: async app => app.editor && (await actions()).makeSelectionPaintable(app),
  },
  {
    id: 'paintRegions.merge',
    label: 'Merge',
    // Needs exactly one group as the target and at least one object that can be added to it. A
    // group and a path enable it; two groups and a path don't, because the target would be
    // ambiguous.
    enabled({ editor }) {
      const nodes = editor?.topSelection().map(id => editor.doc.get(id)) ?? [];
      const groups = nodes.filter(isPaintRegions);
      return groups.length === 1 && nodes.some(node => isPaintableSource(editor!.doc, node));
    },
    run: onEditor(async editor => (await actions()).mergeSelection(editor)),
  },
  {
    id: 'paintRegions.release',
    label: 'Release',
    enabled: groupIsSelected,
    run: async app => (await actions()).releaseRegions(app),
  },
  {
    id: 'paintRegions.gapOptions',
    label: 'Gap Options...',
    enabled: hasEditor,
    // The dialog relies on an open editor, so this check has to stay in front of it.
    run: async app => app.editor && (await gapOptions()).openGapOptions(app),
  },
  {
    id: 'paintRegions.expand',
    label: 'Expand',
    enabled: groupIsSelected,
    run: async app => (await actions()).expandRegions(app),
  },
  {
    id: 'view.paintRegionGaps',
    // The label names what the command will do next, while `checked` reports the present state.
    // Both read the same view option that `run` inverts.
    label: ({ editor }) =>
      editor?.viewOptions.paintRegionsGaps ? 'Hide Paint Region Gaps' : 'Show Paint Region Gaps',
    enabled: hasEditor,
    checked: ({ editor }) => !!editor?.viewOptions.paintRegionsGaps,
    labelTells: true,
    run: onEditor(editor => editor.setViewOption('paintRegionsGaps', !editor.viewOptions.paintRegionsGaps)),
  },
];
