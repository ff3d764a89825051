/*
 * Registers the live kind that draws interlaced groups, together with a tool, commands, a
 * selection overlay and a hook for copied groups. The artwork, actions, tool and overlay modules
 * are imported dynamically, so the callbacks here have to cope with a module that hasn't arrived
 * yet. The commands test the selection synchronously, then wait for the actions module before they
 * call into it.
 */
import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import { copyHooks } from '../../core/document/copy-subtrees';
import type { Node } from '../../core/document/node';
import { registerLiveKind } from '../../core/live/live-kinds';
import { onArtwork, overlayPainters } from '../../core/render/canvas-hooks';
import { lazyTool } from '../../editing/gestures/lazy-tool';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { objectKinds } from '../../shell/panels/object-kinds';
import { addIcons } from '../../shell/ui/icons';
import { LIVE_ICONS } from '../live-icons';
import { liveObjects } from '../live-objects';
import { selectedLiveGroups } from '../selected-live-groups';
import { type InterlaceRecord, isInterlace } from './interlace-records';

const artwork = artworkModule(() => import('./interlace-artwork'));
const actions = loadOnce(() => import('./interlace-actions'));

/** Installs interlaced groups, in which the stacking order of objects can differ from place to place. */
export function installInterlace(app: App): void {
  addIcons(LIVE_ICONS);
  registerLiveKind('interlace', {
    label: '<Interlace>',
    icon: 'interlace',
    joinsWith: 'children',
    // Without the artwork module the group falls back to its children in their normal order, so it
    // stays visible but shows no zones.
    generate: (doc, node) => now(artwork)?.generateInterlace(doc, node) ?? { items: node.children ?? [] },
    transformParams: (node, matrix) =>
      isInterlace(node) ? (now(artwork)?.transformZones(node, matrix) ?? null) : null,
  });
  app.registerTool(
    lazyTool(
      {
        id: 'interlace',
        label: 'Interlace Tool',
        icon: 'interlace',
        hint: 'Click where objects overlap to bring the lower one to the front there | Option+Click to send the upper one back | Drag a loop to choose an area | Esc or Enter when done',
        cursor: 'pointer',
      },
      async () => (await import('./interlace-tool')).InterlaceTool,
    ),
  );
  app.commands.register(COMMANDS);
  // The painter below reads `overlay.value` and draws nothing while it is empty. The second
  // callback emits 'overlay' on the editor, if there is one.
  const overlay = loadOnce(
    () => import('./draw-zones'),
    () => app.editor?.emit('overlay'),
  );
  app.own(
    plug(objectKinds, liveObjects(isInterlace, 'interlace.release')),
    plug(copyHooks, { links: [], detach: () => [], relink: relinkZones }),
    plug(
      overlayPainters,
      onArtwork((...painting) => overlay.value?.drawSelectedZones(...painting)),
    ),
  );
}

/** Makes the zones of a copied group refer to the copies of its children. */
function relinkZones(copy: Node, copyOf: (id: string) => string | undefined): Node {
  if (!isInterlace(copy)) return copy;
  // Ids without a copy are kept: if `a` was copied to `a2` and `b` wasn't, the order [b, a]
  // becomes [b, a2].
  const zones = copy.live.zones.map(zone => ({ ...zone, order: zone.order.map(id => copyOf(id) ?? id) }));
  return { ...copy, live: { ...copy.live, zones } as InterlaceRecord };
}

const selectedInterlaceGroups = ({ editor }: App) => selectedLiveGroups(editor, isInterlace);

const COMMANDS: Command[] = [
  {
    id: 'interlace.make',
    label: 'Make',
    // Locked objects don't count, and `some` stops at the second free one: for locked, free, free
    // the counter reaches 2 at the third id. `makeInterlace` applies the same minimum.
    enabled({ editor }) {
      let free = 0;
      return editor?.topSelection().some(id => !editor.doc.get(id)!.locked && ++free > 1);
    },
    run: async app => app.editor && (await actions()).interlaceSelection(app),
  },
  {
    id: 'interlace.release',
    label: 'Release',
    enabled: app => selectedInterlaceGroups(app).length > 0,
    run: async app => (await actions()).releaseInterlaced(app),
  },
  {
    id: 'interlace.edit',
    label: 'Edit',
    // Exactly one, because `editInterlaced` takes the first group and reads its id without a
    // check.
    enabled: app => selectedInterlaceGroups(app).length === 1,
    run: async app => (await actions()).editInterlaced(app),
  },
];
