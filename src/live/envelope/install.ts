/*
 * Connects envelopes to the rest of the app: it registers their commands and plugs handlers into
 * the shared hooks for clearing, moving, painting, tools, double-clicks and the properties panel.
 * The heavier code sits behind dynamic imports, so little more than conditions and labels is
 * evaluated here. Hooks and commands both work on the editor's current selection, which decides
 * what is enabled, how it is labelled and which panel section appears. Double-clicks and isolation
 * are further ways to open an envelope's contents.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { lateHook, plug } from '../../base/plug';
import { onArtwork, overlayPainters } from '../../core/render/canvas-hooks';
import { partMovers } from '../../editing/operations/move-selection';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor } from '../../shell/commands/conditions';
import { type ObjectKind, objectKinds } from '../../shell/panels/object-kinds';
import { extraSections, lateSection } from '../../shell/panels/properties-section';
import { clearings } from '../../tools/commands/clearings';
import { isolationCandidate } from '../../tools/commands/isolation-commands';
import { directSelectionPlugins } from '../../tools/selection/direct-selection-hooks';
import { doubleClickHandlers } from '../../tools/selection/double-click-handlers';
import { meshToolPlugins } from '../mesh-tools/mesh-tool-plugins';
import { registerEnvelopes } from './envelope-kind';
import { isEditingEnvelopeContents, isEnvelope } from './envelope-records';
import {
  allSelectedAreEnvelopes,
  canMakeWithTopObject,
  distortableSelection,
  selectedEnvelopes,
  singleSelectedEnvelope,
} from './selected-envelopes';

/**
 * Hooks run synchronously and can't await an import. They reach this module through optional
 * chaining and do nothing, or return an empty list, while it is missing.
 */
const editing = artworkModule(() => import('./envelope-editing'));
/**
 * Commands are asynchronous, so they can await these two modules when they run.
 */
const actions = loadOnce(() => import('./envelope-actions'));
const dialogs = loadOnce(() => import('./envelope-dialogs'));

/** Installs envelopes, which distort their contents with a warp, a mesh or the shape of an object. */
export function installEnvelopes(app: App): void {
  registerEnvelopes();
  // `COMMANDS` and `ENVELOPES` are constants declared further down, so this function may only be
  // called once the module has been evaluated.
  app.commands.register(COMMANDS);
  // Isolating an envelope opens its contents, because they couldn't be edited otherwise.
  app.commands.wrap('object.isolate', ({ run }) => ({
    run(app, argument) {
      // An id passed by the caller wins over the candidate derived from the app.
      const id = (argument as { id?: string } | undefined)?.id ?? isolationCandidate(app);
      if (id && app.editor) now(editing)?.openContents(app.editor, id);
      return run(app, argument);
    },
  }));
  // The Selection tool doesn't show selected points, so Delete must not remove mesh lines.
  app.on('tool', () => {
    if (app.toolId === 'selection' && app.editor) editing.value?.envelopes.forget(app.editor);
  });
  app.own(
    plug(clearings, {
      of: 'points',
      clear: ({ editor }) => editor && now(editing)?.clearEnvelopePoints(editor),
    }),
    plug(objectKinds, ENVELOPES),
    plug(partMovers, (editor, dx, dy) => editing.value?.envelopes.moveSelected(editor, dx, dy) ?? []),
    plug(
      overlayPainters,
      onArtwork((context, editor) => {
        // With nothing selected or hovered, painting doesn't ask for the editing module at all.
        if (editor.selection.size || editor.hover) now(editing)?.drawEnvelopeOverlay(context, editor);
      }),
    ),
    plug(
      directSelectionPlugins,
      lateHook(() => now(editing)?.envelopeDirectSelection),
    ),
    plug(
      meshToolPlugins,
      lateHook(() => now(editing)?.envelopeMeshTool),
    ),
    plug(doubleClickHandlers, ({ target }) => {
      if (!isEnvelope(target) || isEditingEnvelopeContents(target) || app.editor?.doc.isLocked(target.id))
        return false;
      // The command receives no id and works from the selection, so the envelope has to be
      // selected first.
      app.editor?.select([target.id]);
      void app.commands.run('envelope.editContents');
      return true;
    }),
    plug(extraSections, {
      id: 'envelope',
      title: 'Envelope',
      // Also holds when objects inside one envelope are selected, but not when the selection
      // touches two envelopes.
      when: editor => !!singleSelectedEnvelope(editor),
      build: lateSection(async () => (await import('./envelope-section')).envelopePropertiesSection),
    }),
  );
}

const ENVELOPES: ObjectKind = {
  is: isEnvelope,
  bar: ({ cmdButton, paints, lock }) => [
    cmdButton('envelope.editContents'),
    cmdButton('object.expand', 'Expand'),
    cmdButton('envelope.release', 'Release'),
    paints(),
    lock(),
  ],
};

const canDistort = ({ editor }: App) => distortableSelection(editor).length > 0;
const hasEnvelopes = ({ editor }: App) => selectedEnvelopes(editor).length > 0;
/**
 * An envelope selected together with a plain path gives "Make with Warp...", as does an empty
 * selection. "Reset" needs envelopes only.
 */
const makes =
  (what: string) =>
  ({ editor }: App) =>
    `${allSelectedAreEnvelopes(editor) ? 'Reset' : 'Make'} with ${what}...`;

const COMMANDS: Command[] = [
  {
    id: 'envelope.makeWarp',
    label: makes('Warp'),
    shortcut: 'Alt+Shift+Mod+W',
    enabled: canDistort,
    run: async app => (await dialogs()).makeWithWarp(app),
  },
  {
    id: 'envelope.makeMesh',
    label: makes('Mesh'),
    shortcut: 'Alt+Mod+M',
    enabled: canDistort,
    run: async app => (await dialogs()).makeWithMesh(app),
  },
  {
    id: 'envelope.makeTop',
    label: 'Make with Top Object',
    shortcut: 'Alt+Mod+C',
    // Needs two unlocked objects, the topmost being a path or compound path with some width. A
    // straight line on top leaves the command disabled.
    enabled: ({ editor }) => canMakeWithTopObject(editor),
    run: async app => (await actions()).makeWithTopObject(app),
  },
  {
    id: 'envelope.release',
    label: 'Release',
    enabled: hasEnvelopes,
    run: async app => (await actions()).releaseEnvelopes(app),
  },
  {
    id: 'envelope.options',
    label: 'Envelope Options...',
    enabled: hasEditor,
    run: async app => (await dialogs()).envelopeOptionsDialog(app),
  },
  {
    id: 'envelope.expand',
    label: 'Expand',
    enabled: hasEnvelopes,
    run: async app => (await actions()).expandEnvelopes(app),
  },
  {
    id: 'envelope.editContents',
    label({ editor }) {
      const envelopes = selectedEnvelopes(editor);
      // `every` is true for an empty list, hence the length check. If only one of two envelopes is
      // open, the label stays "Edit Contents".
      return envelopes.length && envelopes.every(isEditingEnvelopeContents)
        ? 'Edit Envelope'
        : 'Edit Contents';
    },
    enabled: hasEnvelopes,
    run: async app => (await actions()).toggleEditContents(app),
  },
];
