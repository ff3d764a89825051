/*
 * Connects image tracing to the application: its icons, its kind of live object, the service that
 * watches open documents, the panel, the properties section and the commands. The parts that do
 * the work are imported only when needed, so starting the app doesn't load them. Artwork has to be
 * generated synchronously, so it falls back to the children of the object until its module has
 * arrived, whereas commands simply wait for theirs.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import { renewals } from '../../core/document/documents-at-rest';
import { registerLiveKind } from '../../core/live/live-kinds';
import type { App } from '../../shell/app/app';
import { eachDocument } from '../../shell/app/each-editor';
import type { Command } from '../../shell/commands/command';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { type ObjectKind, objectKinds } from '../../shell/panels/object-kinds';
import { extraSections, lateSection } from '../../shell/panels/properties-section';
import { addIcons } from '../../shell/ui/icons';
import { drawComparedTrace } from './compared-traces';
import { TRACE_ICONS } from './trace-icons';
import { isTraceObject, selectedImages, selectedTraceObjects, usesSwatches } from './trace-object';
import { renewTraces, TraceService } from './trace-service';

const artwork = artworkModule(() => import('./trace-artwork'));
const actions = loadOnce(() => import('./trace-actions'));

/** Installs Image Trace. */
export function installImageTrace(app: App): void {
  addIcons(TRACE_ICONS);
  registerLiveKind('trace', {
    label: '<Traced Image>',
    icon: 'trace-image',
    bounds: 'source',
    highlight: 'bounds',
    // The swatches count only for a trace that uses them. For others the entry is a constant
    // false, so editing swatches leaves their list of dependencies as it was.
    deps: ({ root }, node) => [
      root.colorMode,
      isTraceObject(node) && usesSwatches(node.live.options) && root.swatches,
    ],
    // Until the artwork module is there, the trace shows its own children, which is the source
    // image. Code that needs the real shapes has to wait for artworkReady first.
    generate: (doc, node) => now(artwork)?.generateTraceView(doc, node) ?? { items: node.children ?? [] },
    draw: drawComparedTrace,
    expandArtwork: (doc, node) => now(artwork)?.expandedTrace(doc, node) ?? { items: node.children ?? [] },
  });
  const service = new TraceService(app);
  app.traceService = service;
  eachDocument(app, doc => service.watch(doc));
  app.registerPanel(
    lazyPanel(
      { id: 'traceImage', title: 'Trace Image', icon: 'trace-image' },
      async () => (await import('./trace-panel')).ImageTracePanel,
    ),
  );
  app.own(
    plug(objectKinds, TRACED_IMAGES),
    plug(renewals, renewTraces),
    plug(extraSections, {
      id: 'trace-object',
      title: 'Traced Image',
      when: editor => {
        // The selected traces themselves, against which the whole selection is then checked.
        const traces = new Set<string>(selectedTraceObjects(editor).map(({ id }) => id));
        // Accepts a trace or a direct child of one, such as the source image inside it; anything
        // nested deeper doesn't count.
        const isTraced = (id: string) => traces.has(id) || traces.has(editor.doc.get(id)?.parent ?? '');
        // The size has to be checked too, since every() is true for an empty selection.
        return traces.size > 0 && editor.topSelection().every(isTraced);
      },
      build: lateSection(async () => (await import('./trace-section')).tracedImageSection),
    }),
  );
  app.commands.register(COMMANDS);
}

/**
 * Declared below the function that reads it, like COMMANDS, so installImageTrace may run only
 * after this module has been evaluated.
 */
const TRACED_IMAGES: ObjectKind = {
  is: isTraceObject,
  bar: ({ cmdButton, lock }) => [
    cmdButton('panel.traceImage', 'Trace Image', 'trace-image'),
    cmdButton('trace.expand', 'Expand'),
    cmdButton('trace.release', 'Release'),
    lock(),
  ],
};

const imageIsSelected = ({ editor }: App) => selectedImages(editor).length > 0;

const COMMANDS: Command[] = [
  {
    id: 'trace.make',
    label: 'Make',
    enabled: imageIsSelected,
    run: async app => (await actions()).traceSelectedImages(app),
  },
  {
    id: 'trace.makeExpand',
    label: 'Make and Expand',
    enabled: imageIsSelected,
    run: async app => (await actions()).traceSelectedImages(app, { expand: true }),
  },
  {
    id: 'trace.release',
    label: 'Release',
    enabled: ({ editor }) => selectedTraceObjects(editor).length > 0,
    run: async app => (await actions()).releaseTraces(app),
  },
  {
    id: 'trace.expand',
    label: 'Expand',
    // One trace with a result is enough. Others in the selection that have none yet are left
    // unchanged by expandTraces, while releasing needs no result at all.
    enabled: ({ editor }) => selectedTraceObjects(editor).some(({ live }) => live.result),
    run: async app => (await actions()).expandTraces(app),
  },
];
