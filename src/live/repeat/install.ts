import { artworkModule, now } from '../../base/artwork-modules';
import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import type { Node } from '../../core/document/node';
import { registerLiveKind } from '../../core/live/live-kinds';
import { pathEffectState } from '../../core/live/path-effects';
import { onArtwork, overlayPainters } from '../../core/render/canvas-hooks';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor, hasSelectedObjects, onEditor } from '../../shell/commands/conditions';
import { objectKinds } from '../../shell/panels/object-kinds';
import { extraSections, lateSection } from '../../shell/panels/properties-section';
import { addIcons } from '../../shell/ui/icons';
import { canvasWidgets } from '../../tools/selection/canvas-widgets';
import { LIVE_ICONS } from '../live-icons';
import { liveObjects } from '../live-objects';
import { selectedLiveGroups, singleLiveGroup } from '../selected-live-groups';
import { isRepeat, type RepeatMode } from './repeat-options';

const artwork = artworkModule(() => import('./repeat-artwork'));
const actions = loadOnce(() => import('./repeat-actions'));
const dialog = loadOnce(() => import('./repeat-dialog'));

/** Installs radial, grid and mirror repeats. */
export function installRepeat(app: App): void {
  addIcons(LIVE_ICONS);
  registerLiveKind('repeat', {
    label: labelOf,
    typeName: 'Repeat',
    icon: 'repeat-radial',
    deps: () => [pathEffectState()],
    generate: (doc, node) => now(artwork)?.generateRepeat(doc, node) ?? { items: node.children ?? [] },
    draw: (...drawing) => now(artwork)?.drawRepeat(...drawing) ?? false,
    bounds: (...measuring) => now(artwork)?.repeatBounds(...measuring),
    placesAt: (...asked) => now(artwork)?.repeatPlacesAt(...asked),
    transformParams: (node, matrix) => now(artwork)?.transformRepeatParams(node, matrix) ?? null,
  });
  app.commands.register(COMMANDS);
  const overlay = loadOnce(
    () => import('./repeat-overlay'),
    () => app.editor?.emit('overlay'),
  );
  app.own(
    plug(objectKinds, liveObjects(isRepeat, 'repeat.release')),
    plug(
      overlayPainters,
      onArtwork((...painting) => {
        if (overlay.value) overlay.value.paintRepeatOverlay(app, ...painting);
        else if (singleLiveGroup(painting[1], isRepeat)) overlay().catch(() => {});
      }),
    ),
    plug(canvasWidgets, { hit: (editor, event) => overlay.value?.repeatHandleAt(app, editor, event) }),
    plug(extraSections, {
      id: 'repeat',
      title: 'Repeat Options',
      when: editor => singleLiveGroup(editor, isRepeat),
      build: lateSection(async () => (await import('./repeat-section')).repeatPropertiesSection),
    }),
  );
}

function labelOf({ live }: Node): string {
  const names: Record<string, string> = { radial: 'Radial ', grid: 'Grid ', mirror: 'Mirror ' };
  const mode = String(live?.mode);
  return `<${Object.hasOwn(names, mode) ? names[mode] : ''}Repeat>`;
}

const repeatIsSelected = ({ editor }: App) => selectedLiveGroups(editor, isRepeat).length > 0;

const make = (mode: RepeatMode, label: string): Command => ({
  id: `repeat.${mode}`,
  label,
  enabled: hasSelectedObjects,
  run: onEditor(async (_, app) => {
    // `artwork` is needed to measure the selected objects.
    const [{ repeatSelection }] = await Promise.all([actions(), artwork()]);
    await repeatSelection(app, mode);
  }),
});

const COMMANDS: Command[] = [
  make('radial', 'Radial'),
  make('grid', 'Grid'),
  make('mirror', 'Mirror'),
  {
    id: 'repeat.release',
    label: 'Release',
    enabled: repeatIsSelected,
    run: async app => (await actions()).releaseRepeats(app),
  },
  {
    id: 'repeat.options',
    label: 'Options...',
    enabled: hasEditor,
    run: async app => (await dialog()).repeatOptionsDialog(app),
  },
  {
    id: 'repeat.edit',
    label: 'Edit Repeat Source',
    enabled({ editor }) {
      const [repeat, ...others] = selectedLiveGroups(editor, isRepeat);
      return repeat && !others.length && repeat.id !== editor!.isolation;
    },
    run: async app => (await actions()).editSources(app),
  },
  {
    id: 'repeat.expand',
    label: 'Expand Repeat',
    enabled: repeatIsSelected,
    run: async app => (await actions()).expandRepeats(app),
  },
];
