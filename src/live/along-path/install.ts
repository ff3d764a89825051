/*
 * Registers the live kind, the commands and the interface hooks for groups that follow a path,
 * while the code that does the work is loaded by dynamic imports. Hooks that must answer at once
 * reach that code through `now` or `value`, and have to cope with it not being loaded yet.
 * Commands that open a dialog or change groups can wait, so they await the actions instead.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import { copyHooks } from '../../core/document/copy-subtrees';
import type { Node } from '../../core/document/node';
import { stepEndings } from '../../core/document/step-endings';
import { registerLiveKind } from '../../core/live/live-kinds';
import { pathEffectState } from '../../core/live/path-effects';
import { onArtwork, overlayPainters } from '../../core/render/canvas-hooks';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor } from '../../shell/commands/conditions';
import { objectKinds } from '../../shell/panels/object-kinds';
import { extraSections, lateSection } from '../../shell/panels/properties-section';
import { canvasWidgets } from '../../tools/selection/canvas-widgets';
import { liveObjects } from '../live-objects';
import { selectedLiveGroups, singleLiveGroup } from '../selected-live-groups';
import { isGuide, isOnPath } from './on-path-options';

/**
 * Both modules are merged into one object, so a single loaded state covers the functions of
 * either.
 */
const artwork = artworkModule(async () => ({
  ...(await import('./on-path-artwork')),
  ...(await import('./on-path-operations')),
}));
const actions = loadOnce(() => import('./on-path-actions'));

/** Installs groups whose objects are placed along a path. */
export function installObjectsOnPath(app: App): void {
  registerLiveKind('onPath', {
    label: '<Objects on Path>',
    icon: 'objects-on-path',
    highlight: 'artwork',
    deps: () => [pathEffectState()],
    // Until the artwork module is loaded, the children are returned as they are, so the group
    // shows its objects unplaced instead of nothing.
    generate: (doc, node) => now(artwork)?.generateOnPath(doc, node) ?? { items: node.children ?? [] },
    release: (doc, node) => now(artwork)?.keepPlaces(doc, node),
    transform: (doc, node, matrix) => now(artwork)?.transformOnPath(doc, node, matrix) ?? null,
  });
  app.commands.register(COMMANDS);
  // The painter and the hit test below skip the handle while `value` is empty. Emitting `overlay`
  // lets the handle appear without waiting for another change.
  const handle = loadOnce(
    () => import('./offset-handle'),
    () => app.editor?.emit('overlay'),
  );
  app.own(
    plug(objectKinds, liveObjects(isOnPath, 'objectsOnPath.release')),
    plug(copyHooks, { links: [], detach: () => [], relink: relinkGuide }),
    plug(stepEndings, (...step) => now(artwork)?.bringToPlaces(...step)),
    plug(
      overlayPainters,
      onArtwork((...painting) => handle.value?.drawOffsetHandle(app, ...painting)),
    ),
    plug(canvasWidgets, { hit: (editor, event) => handle.value?.offsetHandleAt(app, editor, event) }),
    plug(extraSections, {
      id: 'onPath',
      title: 'Objects on Path',
      when: editor => singleLiveGroup(editor, isOnPath),
      build: lateSection(async () => (await import('./on-path-section')).onPathPropertiesSection),
    }),
  );
}

/** Makes a copied group use the copy of its path. */
function relinkGuide(copy: Node, copyOf: (id: string) => string | undefined): Node {
  if (!isOnPath(copy)) return copy;
  // If the path wasn't copied along with the group, `copyOf` finds nothing and the old id stays.
  return { ...copy, live: { ...copy.live, path: copyOf(copy.live.path) ?? copy.live.path } };
}

const isSelected = ({ editor }: App) => selectedLiveGroups(editor, isOnPath).length > 0;

const COMMANDS: Command[] = [
  {
    id: 'objectsOnPath.attach',
    label: 'Attach...',
    // Several of the selected objects may be usable as the path, so one is enough here, and
    // `pickAttachPath` chooses later. Without an editor the list is empty, so `editor!` is never
    // reached.
    enabled({ editor }) {
      const top = editor?.topSelection() ?? [];
      return top.length >= 2 && top.some(id => isGuide(editor!.doc.get(id)));
    },
    // `attachDialog` relies on an editor, so the command stops here if there is none.
    run: async app => app.editor && (await actions()).attachDialog(app),
  },
  {
    id: 'objectsOnPath.options',
    label: 'Options...',
    enabled: hasEditor,
    // Needs no selected group, because without one the dialog changes the defaults for new groups.
    run: async app => (await actions()).onPathOptionsDialog(app),
  },
  {
    id: 'objectsOnPath.expand',
    label: 'Expand',
    enabled: isSelected,
    run: async app => (await actions()).expandOnPaths(app),
  },
  {
    id: 'objectsOnPath.release',
    label: 'Release',
    enabled: isSelected,
    run: async app => (await actions()).releaseOnPaths(app),
  },
  {
    id: 'objectsOnPath.edit',
    label: 'Edit Objects on Path',
    // Isolation takes a single id, so exactly one group must be selected, unlike for the commands
    // above.
    enabled: ({ editor }) => selectedLiveGroups(editor, isOnPath).length === 1,
    run(app) {
      const [group] = selectedLiveGroups(app.editor, isOnPath);
      return group && app.commands.run('object.isolate', { id: group.id });
    },
  },
];
