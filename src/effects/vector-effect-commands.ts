/*
 * Gives effect types their `openDialog` function and registers the menu commands that lead to
 * them. Types with options open a dialog, while the others are applied at once. A command passes
 * its type and any preset params to `openEffectDialog` instead of calling the opener itself. The
 * types must be in `EFFECT_TYPES` before installation, since each lookup assumes an entry.
 */
import { loadOnce } from '../base/load-once';
import { EFFECT_TYPES, type EffectType } from '../core/live/effect-types';
import { CONVERT_SHAPE_KINDS, WARP_STYLES } from '../engines/distortion/effect-options';
import { PATHFINDER_EFFECT_KINDS } from '../geometry/effects/pathfinder-effect-kinds';
import type { App } from '../shell/app/app';
import type { Command } from '../shell/commands/command';
import { hasSelectedObjects } from '../shell/commands/conditions';
import { MENUBAR } from '../shell/commands/menu-bar-table';
import type { MenuSpec } from '../shell/commands/menu-types';
import type { TypeWithDialog } from './dialogs/vector-effect-dialogs';
import { openEffectDialog } from './effect-commands';

/**
 * Dynamic imports keep the dialogs and the applying code out of the initial load. The openers
 * await them when they run.
 */
const dialogs = loadOnce(() => import('./dialogs/vector-effect-dialogs'));
const applying = loadOnce(() => import('./apply-effect'));

/**
 * `as const` keeps the literal types that `openVectorEffectDialog` needs, and `satisfies` rejects
 * a type without a dialog at compile time.
 */
const WITH_DIALOG = [
  'freeDistort',
  'puckerBloat',
  'roughen',
  'transform',
  'tweak',
  'twist',
  'zigzag',
  'offsetPath',
  'convertShape',
  'warp',
  'scribble',
  'softMix',
  'trap',
  'rasterize',
  'deinterlace',
] as const satisfies TypeWithDialog[];
const WITHOUT_OPTIONS = [
  'outlineObject',
  'outlineStroke',
  'cropMarks',
  'pathfinder',
  'ntscColors',
  'hardMix',
];

/**
 * Effects with a separate command for each variant. Hard Mix is listed for consistency with the other mixes
 * and keeps its command.
 */
const NAMED_BELOW = ['convertShape', 'warp', 'pathfinder', 'hardMix'];

/** Installs the dialogs and commands of effects that aren't built into the core. */
export function installVectorEffectCommands(app: App): void {
  for (const type of WITH_DIALOG)
    setOpener(type, async (app, options) => (await dialogs()).openVectorEffectDialog(app, type, options));
  for (const type of WITHOUT_OPTIONS) {
    setOpener(type, async (app, { params, edit }) => {
      // Adding applies the effect directly. Editing an existing one has nothing to show, so the
      // user is told and the result is false.
      if (!edit) return (await applying()).applyEffect(app, type, params);
      app.notify(`${EFFECT_TYPES.get(type)!.label} has no options.`);
      return false;
    });
  }
  // Shapes, warps and pathfinder kinds get one command per variant, which presets the param that
  // selects it, such as `style` for a warp.
  app.commands.register([
    ...[...WITH_DIALOG, ...WITHOUT_OPTIONS]
      .filter(type => !NAMED_BELOW.includes(type))
      .map(type => effectCommand(type)),
    ...CONVERT_SHAPE_KINDS.map(({ id, label }) =>
      effectCommand('convertShape', { id: `effect.shape.${id}`, label: `${label}...` }, { shape: id }),
    ),
    ...WARP_STYLES.map(({ id, label }) =>
      effectCommand('warp', { id: `effect.warp.${id}`, label: `${label}...` }, { style: id }),
    ),
    ...PATHFINDER_EFFECT_KINDS.map(({ kind, label }) =>
      effectCommand('pathfinder', { id: `effect.pathfinder.${kind}`, label }, { kind }),
    ),
  ]);
  app.showEffectMenu = anchor => app.showMenuAt(anchor, effectMenuItems(), 'Add New Effect');
}

/**
 * Entries are compared with `includes`, so only these id strings match and submenu objects stay in
 * the list.
 */
const NOT_FOR_PANELS: readonly MenuSpec[] = ['effect.applyLast', 'effect.last', 'effect.rasterSettings'];

/** Returns the items of the Effect menu without commands that add no effect. */
export function effectMenuItems(): MenuSpec[] {
  const menu = MENUBAR.find(({ label }) => label === 'Effect')!;
  return menu.submenu.filter(entry => !NOT_FOR_PANELS.includes(entry));
}

function setOpener(type: string, openDialog: NonNullable<EffectType['openDialog']>): void {
  EFFECT_TYPES.get(type)!.openDialog = openDialog;
}

function effectCommand(
  type: string,
  named?: { id: string; label: string },
  params?: Readonly<Record<string, unknown>>,
): Command {
  // The label is read once, when the command is created. `named` is spread after the defaults so
  // that a variant replaces both the id and the label.
  const { label, command, noDialog } = EFFECT_TYPES.get(type)!;
  return {
    id: command,
    label: noDialog ? label : `${label}...`,
    ...named,
    enabled: hasSelectedObjects,
    run: app => openEffectDialog(app, type, { params }),
  };
}
