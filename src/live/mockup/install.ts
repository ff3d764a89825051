/*
 * Connects mockups to the app: their live kind, panel, commands, canvas handles, double-click
 * editing and export. The heavier work sits in modules loaded through dynamic imports, so the
 * hooks here stay small and pass their arguments on. Synchronous hooks reach the editing module
 * through now(editing) and get undefined while it isn't available. Entering and leaving artwork
 * both go through toggleMockupArtEditing, which acts on the single selected mockup, so the hooks
 * select that mockup first.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import type { Node } from '../../core/document/node';
import { registerLiveKind } from '../../core/live/live-kinds';
import { onArtwork, overlayPainters } from '../../core/render/canvas-hooks';
import { exportBakers } from '../../io/export-hooks';
import type { App } from '../../shell/app/app';
import { eachEditor } from '../../shell/app/each-editor';
import type { Command } from '../../shell/commands/command';
import { lazyPanel } from '../../shell/panels/lazy-panel';
import { type ObjectKind, objectKinds } from '../../shell/panels/object-kinds';
import { addIcons } from '../../shell/ui/icons';
import { editedPlaces } from '../../tools/commands/edited-places';
import { canvasWidgets } from '../../tools/selection/canvas-widgets';
import { doubleClickHandlers } from '../../tools/selection/double-click-handlers';
import './lighting-effect';
import { MOCKUP_ICONS } from './mockup-icons';
import {
  isEditingMockupArt,
  isMockup,
  lightingEffectOf,
  selectedMockups,
  singleSelectedMockup,
} from './mockup-records';

const surface = loadOnce(() => import('./surface/detect-surface'));

const editing = artworkModule(() => import('./mockup-actions'));

/** Installs mockups, which place artwork on a surface in a photo and apply the photo's light and folds. */
export function installMockups(app: App): void {
  addIcons(MOCKUP_ICONS);
  registerMockups();
  app.registerPanel(
    lazyPanel(
      { id: 'mockup', title: 'Mockup', icon: 'mockup' },
      async () => (await import('./mockup-panel')).MockupPanel,
    ),
  );
  app.commands.register(COMMANDS);
  // The handles are drawn and hit-tested only once their module is there. Emitting 'overlay' then
  // asks for a repaint, as nothing else may change on the canvas at that moment.
  const handles = loadOnce(
    () => import('./mockup-handles'),
    () => app.editor?.emit('overlay'),
  );
  app.own(
    plug(objectKinds, MOCKUPS),
    // Exiting the artwork selects its mockup.
    plug(editedPlaces, {
      is: 'mockup',
      // While artwork is edited, its children are selected rather than the mockup, so the toggle
      // would find nothing to close without the select call. Passing false ends editing even if
      // the state has already changed. Other places are left to further().
      leave(app, further) {
        const mockup = now(editing)?.mockupBeingEdited(app.editor);
        if (!mockup) return further();
        app.editor!.select([mockup]);
        return now(editing)?.toggleMockupArtEditing(app, false);
      },
    }),
    // Exporters turn the artwork into a plain group, which must keep its lighting.
    plug(exportBakers, {
      key: 'mockupLighting',
      test: node => !!node.live && !!lightingEffectOf(node),
      // Fixes the measured brightness in a copy of the node, so the document itself isn't changed
      // by an export. A level already in the effect is kept.
      bake: (node, view) => ({ ...node, effects: now(editing)?.effectsWithLevel(view, node) }) as Node,
    }),
    plug(
      overlayPainters,
      onArtwork((...painting) => handles.value?.drawMockupOverlay(app, ...painting)),
    ),
    plug(canvasWidgets, { hit: (editor, event) => handles.value?.mockupHandleAt(app, editor, event) }),
    plug(doubleClickHandlers, ({ target }) => {
      const { editor } = app;
      // Artwork already open is left alone, so a double-click inside it doesn't start editing
      // again. Locked mockups are refused as well.
      if (!editor || !isMockup(target) || isEditingMockupArt(editor.doc, target)) return false;
      if (editor.doc.isLocked(target.id)) return false;
      editor.select([target.id]);
      void now(editing)?.toggleMockupArtEditing(app, true);
      return true;
    }),
  );
  // Isolation can also end without the leave hook above. This clears the editing mark of artwork
  // that was opened in this window and is no longer isolated.
  eachEditor(app, editor => editor.on('isolation', () => now(editing)?.finishMockupEditingOnExit(editor)));
}

export function registerMockups(): void {
  registerLiveKind('mockup', {
    label: '<Mockup>',
    icon: 'mockup',
    composites: () => false,
    // The children are shown as they are, with no generated artwork.
    generate: (_, node) => ({ items: node.children ?? [] }),
    expand: (doc, { id }) => now(editing)?.expandMockup(doc, id) ?? null,
  });
}

const MOCKUPS: ObjectKind = {
  is: isMockup,
  bar: ({ cmdButton, lock }) => [
    cmdButton('panel.mockup', 'Mockup', 'mockup'),
    cmdButton('mockup.edit', 'Edit Art'),
    cmdButton('mockup.detect', 'Detect Surface', 'mockup-detect'),
    cmdButton('mockup.release', 'Release'),
    lock(),
  ],
};

const COMMANDS: Command[] = [
  {
    id: 'mockup.make',
    label: 'Make',
    // The candidates serve as the condition: null without an image and at least one other usable
    // object. The command calls the same function again, so both agree on what is used.
    enabled: ({ editor }) => now(editing)?.mockupCandidates(editor),
    run: app => now(editing)?.makeMockupCommand(app),
  },
  {
    id: 'mockup.release',
    label: 'Release',
    enabled: ({ editor }) => selectedMockups(editor).length > 0,
    run: app => now(editing)?.releaseMockupsCommand(app),
  },
  {
    id: 'mockup.edit',
    label({ editor }) {
      const mockup = singleSelectedMockup(editor);
      return mockup && isEditingMockupArt(editor!.doc, mockup) ? 'Finish Editing Art' : 'Edit Art';
    },
    enabled: ({ editor }) => singleSelectedMockup(editor),
    // Without a second argument the toggle flips the current state, which matches the label above.
    run: app => now(editing)?.toggleMockupArtEditing(app),
  },
  {
    id: 'mockup.detect',
    label: 'Detect Surface',
    enabled: ({ editor }) => singleSelectedMockup(editor),
    run: async app => (await surface()).detectSurface(app),
  },
];
