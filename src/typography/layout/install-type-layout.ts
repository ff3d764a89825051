/*
 * Defines the commands for lists, optical margins, orientation, type on a path and snapping to
 * glyphs, and registers them together. Conditions such as `enabled` and `checked` are answered
 * directly from the app's current targets and attributes. Most actions instead import their module
 * when run, so the first run has to wait for it.
 */
import { loadOnce } from '../../base/load-once';
import type { TextNode } from '../../core/document/node';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor } from '../../shell/commands/conditions';
import { getParaAttrs } from '../../type/attributes/type-attributes';
import { hasTypeTarget, typeTargets } from '../../type/attributes/type-targets';
import { storyHead } from '../../type/stories/story-frames';
import { PATH_TYPE_EFFECTS, pathOptionsOf, pathTypeTargets } from './path-type';

declare module '../../core/editor/view-options' {
  interface ViewOptions {
    /** Whether objects snap to glyphs. Only false turns it off. */
    snapGlyph?: boolean;
  }
}

/**
 * These loaders only wrap an import. Nothing is fetched until a command calls one of them.
 */
const lists = loadOnce(() => import('./lists'));
const listDialog = loadOnce(() => import('./list-dialog'));
const frames = loadOnce(() => import('./type-frames'));
const pathDialog = loadOnce(() => import('./path-type-dialog'));

const hasPathTarget = (app: App) => pathTypeTargets(app).length > 0;

/**
 * True if the text has a list by default or at least one paragraph has its own. Entries of `paras`
 * can be empty.
 */
const hasList = ({ para, paras }: TextNode) => !!para.list || !!paras?.some(own => own?.list);

/**
 * Returns null both for text without a list and for a mix of lists, so neither list command is
 * checked then.
 */
function currentListKind(app: App): string | null {
  const list = getParaAttrs(app)?.list;
  return !list || list === MIXED ? null : list.kind;
}

function orientationCommand(name: 'horizontal' | 'vertical', label: string): Command {
  const isVertical = name === 'vertical';
  return {
    id: `type.orientation.${name}`,
    label,
    choice: true,
    enabled: hasTypeTarget,
    checked: app => {
      const targets = typeTargets(app);
      // `every` is true for an empty array, so without the length test both orientations would be
      // checked when there is no target. `!!` makes an unset `vertical` count as horizontal.
      return targets.length > 0 && targets.every(({ vertical }) => !!vertical === isVertical);
    },
    run: async app => (await frames()).setOrientation(app, isVertical),
  };
}

const COMMANDS: readonly Command[] = [
  {
    id: 'type.bullets',
    label: 'Apply Bullets',
    enabled: hasTypeTarget,
    checked: app => currentListKind(app) === 'bullet',
    run: async app => (await lists()).toggleList(app, 'bullet'),
  },
  {
    id: 'type.numbering',
    label: 'Apply Numbers',
    enabled: hasTypeTarget,
    checked: app => currentListKind(app) === 'number',
    run: async app => (await lists()).toggleList(app, 'number'),
  },
  {
    id: 'type.listToText',
    label: 'Convert to Text',
    // Looks for lists on the head of the story that a frame belongs to, not on the targeted frame
    // itself.
    enabled: app => typeTargets(app).some(node => hasList(storyHead(app.editor!.doc, node))),
    run: async app => (await lists()).convertLists(app),
  },
  {
    id: 'type.listOptions',
    label: 'Bullets and Numbering Options...',
    enabled: hasTypeTarget,
    run: async app => (await listDialog()).bulletsDialog(app),
  },
  {
    id: 'type.opticalMargin',
    label: 'Optical Margin Alignment',
    enabled: hasTypeTarget,
    checked: app => getParaAttrs(app)?.opticalMargin === true,
    run: async app => (await frames()).toggleOpticalMargin(app),
  },
  orientationCommand('horizontal', 'Horizontal'),
  orientationCommand('vertical', 'Vertical'),
  ...PATH_TYPE_EFFECTS.map(
    ({ id, label, value }): Command => ({
      id: `type.path.${id}`,
      label,
      choice: true,
      enabled: hasPathTarget,
      // The test for a target comes first for the same reason as with orientation: `every` would
      // accept an empty list and check each effect.
      checked: app =>
        hasPathTarget(app) && pathTypeTargets(app).every(node => pathOptionsOf(node).effect === value),
      run: async app => (await frames()).setPathEffect(app, value, label),
    }),
  ),
  {
    id: 'type.pathOptions',
    label: 'Type on a Path Options...',
    enabled: hasPathTarget,
    run: async app => (await pathDialog()).pathTypeOptionsDialog(app),
  },
  {
    id: 'type.path.update',
    label: 'Update Type on a Path',
    enabled: hasPathTarget,
    run: async app => (await frames()).updatePathType(app),
  },
  {
    id: 'view.snapGlyph',
    label: 'Snap to Letterforms',
    enabled: hasEditor,
    checked: app => app.editor?.viewOptions.snapGlyph !== false,
    run({ editor }) {
      // Goes from unset or true to false, and from false to true. Comparing with false, as
      // `checked` does, makes the first use turn off a setting that was never stored.
      editor?.setViewOption('snapGlyph', editor.viewOptions.snapGlyph === false);
    },
  },
];

/** Installs the commands for lists, margins, orientation and type on a path. */
export function installTypeLayoutCommands(app: App): void {
  app.commands.register(COMMANDS);
}
