import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { plug, wrap } from '../../base/plug';
import { strokeFactor } from '../../core/bounds/stroke-factor';
import { definitionKinds } from '../../core/document/definitions';
import { deletionHooks } from '../../core/document/deletion-hooks';
import { artworkElsewhere } from '../../core/document/document-view';
import type { Editor } from '../../core/editor/editor';
import { identityMatrix, multiplyMatrix } from '../../core/geometry/matrix';
import { registerLiveKind } from '../../core/live/live-kinds';
import { pathEffectState } from '../../core/live/path-effects';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor } from '../../shell/commands/conditions';
import { objectKinds } from '../../shell/panels/object-kinds';
import { addIcons } from '../../shell/ui/icons';
import { doubleClickHandlers } from '../../tools/selection/double-click-handlers';
import { editDesigns, GRAPH_DESIGN_KIND, graphDesigns } from './graph-designs';
import { GRAPH_ICONS } from './graph-icons';
import { GRAPH_TYPE_LABELS, GRAPH_TYPES, type GraphNode, isGraph } from './graph-record';
import { selectedGraphs } from './selected-graphs';
import './new-graphs';

const artwork = artworkModule(() => import('./graph-artwork'));
const dataEditor = loadOnce(() => import('./graph-data-editor'));
const typeDialog = loadOnce(() => import('./graph-type-dialog'));
const designDialog = loadOnce(() => import('./design-dialog'));
const seriesDialogs = loadOnce(() => import('./series-dialogs'));

const showData = async (app: App, id: string) => (await dataEditor()).showGraphData(app, id);

const HINT = 'Drag to draw a graph | Shift for a square | Option from the center | Click to enter a size';

/** Installs graphs: their tools, commands and dialogs. */
export function installGraphs(app: App): void {
  addIcons(GRAPH_ICONS);
  registerLiveKind('graph', {
    label: '<Graph>',
    icon: 'tool-graph',
    test: isGraph,
    highlight: 'bounds',
    ownArtwork: true,
    deps: doc => [doc.root.colorMode, doc.root.graphDesigns, pathEffectState()],
    generate: (doc, node) => now(artwork)?.generateGraph(doc, node) ?? { items: [] },
    transformParams: (node, matrix, options = {}) => {
      const { live } = node as GraphNode;
      const lineScale = (live.lineScale ?? 1) * strokeFactor(node, matrix, options);
      return {
        live: {
          ...live,
          matrix: multiplyMatrix(matrix, live.matrix ?? identityMatrix()),
          ...(lineScale !== 1 || live.lineScale ? { lineScale } : {}),
        },
      };
    },
    release: (doc, node) => now(artwork)?.releaseGraph(doc, node as GraphNode),
  });
  for (const type of GRAPH_TYPES)
    app.registerTool(
      lazyTool(
        {
          id: `graph-${type}`,
          label: `${type === 'column' ? 'Column' : GRAPH_TYPE_LABELS[type]} Graph Tool`,
          icon: `tool-graph-${type}`,
          shortcut: type === 'column' ? 'J' : '',
          hint: HINT,
        },
        async () => (await import('./graph-tool')).graphTool(type),
      ),
    );
  app.commands.register(COMMANDS);
  app.own(
    plug(definitionKinds, GRAPH_DESIGN_KIND),
    plug(artworkElsewhere, {
      views: doc => graphDesigns(doc).flatMap(design => now(artwork)?.designView(doc, design) ?? []),
      edit: editDesigns,
    }),
    plug(deletionHooks, (...deletion) => now(artwork)?.keepLegendKeys(...deletion)),
    plug(doubleClickHandlers, ({ target }) => {
      const graph = [target, app.editor?.doc.parentOf(target.id)].find(isGraph);
      if (graph) void showData(app, graph.id);
      return !!graph;
    }),
    plug(objectKinds, {
      is: isGraph,
      bar: ({ cmdButton, lock }) => [
        cmdButton('graph.data', 'Data...'),
        cmdButton('graph.type', 'Type...'),
        cmdButton('graph.release', 'Release'),
        lock(),
      ],
      actions: { 'graph.data': 'Data...', 'graph.type': 'Type...' },
    }),
    wrap(app, 'closeDocument', close => async (editor = app.editor, options) => {
      const isSettled = !editor || options?.force || ((await app.graphData?.settleFor(editor)) ?? true);
      return isSettled && close(editor, options);
    }),
  );
  const service = app.files?.service;
  if (!service) return;
  const settled =
    <O>(save: (editor?: Editor | null, options?: O) => Promise<boolean>) =>
    async (editor = app.editor, options?: O) =>
      (!editor || ((await app.graphData?.settleFor(editor)) ?? true)) && save(editor, options);
  app.own(wrap(service, 'save', settled), wrap(service, 'saveAs', settled));
}

const graphIsSelected = ({ editor }: App) => selectedGraphs(editor).length > 0;

const COMMANDS: Command[] = [
  {
    id: 'graph.type',
    label: 'Type...',
    enabled: graphIsSelected,
    run: async app => (await typeDialog()).openGraphTypeDialog(app),
  },
  {
    id: 'graph.data',
    label: 'Data...',
    enabled: graphIsSelected,
    async run(app) {
      const [graph] = selectedGraphs(app.editor);
      if (graph) await showData(app, graph.id);
    },
  },
  {
    id: 'graph.design',
    label: 'Design...',
    enabled: hasEditor,
    run: async app => (await designDialog()).openGraphDesignDialog(app),
  },
  {
    // Ungrouping a graph releases it.
    id: 'graph.release',
    label: 'Release',
    enabled: graphIsSelected,
    run: app => app.commands.run('object.ungroup'),
  },
  {
    id: 'graph.column',
    label: 'Column...',
    enabled: graphIsSelected,
    run: async app => (await seriesDialogs()).openGraphColumnDialog(app),
  },
  {
    id: 'graph.marker',
    label: 'Marker...',
    enabled: graphIsSelected,
    run: async app => (await seriesDialogs()).openGraphMarkerDialog(app),
  },
];
