import { loadOnce } from '../../base/load-once';
import { plug } from '../../base/plug';
import type { TextAlign } from '../../core/document/text-types';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor, onEditor } from '../../shell/commands/conditions';
import { clearings } from '../../tools/commands/clearings';
import { setParaAttrs } from '../attributes/type-attributes';
import { activeTypeSession, hasTypeTarget, selectedTextNodes, typeTargets } from '../attributes/type-targets';
import type { TypeSession } from '../editing/type-session';
import type { LetterCase } from './change-case';
import { fontMenuItems, sizeMenuItems } from './type-menus';

const operations = loadOnce(() => import('./type-operations'));

/** Whether a horizontal text of this kind is selected and none is being edited. */
const hasHorizontal = (kind: 'point' | 'area') => (app: App) =>
  !activeTypeSession(app) &&
  !!app.editor &&
  selectedTextNodes(app.editor).some(node => node.kind === kind && !node.vertical);

const changeCaseCommand = (mode: LetterCase, label: string): Command => ({
  id: `type.case.${mode}`,
  label,
  enabled: hasTypeTarget,
  run: async app => (await operations()).changeCase(app, mode),
});

const sizeCommand = (id: string, label: string, shortcut: string, steps: number): Command => ({
  id: `type.${id}`,
  label,
  shortcut,
  enabled: hasTypeTarget,
  run: async app => (await operations()).stepFontSize(app, steps * app.prefs.get('typeSizeIncrement')),
});

const alignCommand = (align: TextAlign, label: string, key: string): Command => ({
  id: `type.align.${align}`,
  label,
  shortcut: `Shift+Mod+${key}`,
  enabled: hasTypeTarget,
  run: app => setParaAttrs(app, { align }, { label: 'Paragraph Alignment' }),
});

const TYPE_COMMANDS: readonly Command[] = [
  {
    id: 'type.createOutlines',
    label: 'Create Outlines',
    shortcut: 'Shift+Mod+O',
    enabled: hasTypeTarget,
    run: async (app, step) => (await operations()).createOutlines(app, step as { label: string } | undefined),
  },
  changeCaseCommand('upper', 'UPPERCASE'),
  changeCaseCommand('lower', 'lowercase'),
  changeCaseCommand('title', 'Title Case'),
  changeCaseCommand('sentence', 'Sentence case.'),
  {
    id: 'type.convertToArea',
    label: 'Convert to Area Type',
    enabled: hasHorizontal('point'),
    run: onEditor(async editor => (await operations()).convertToAreaType(editor)),
  },
  {
    id: 'type.convertToPoint',
    label: 'Convert to Point Type',
    enabled: hasHorizontal('area'),
    run: onEditor(async editor => (await operations()).convertToPointType(editor)),
  },
  {
    id: 'type.fitHeadline',
    label: 'Fit Headline',
    enabled: app => typeTargets(app).some(({ kind }) => kind === 'area'),
    run: async app => (await operations()).fitHeadline(app),
  },
  {
    id: 'type.showHidden',
    label: 'Show Hidden Characters',
    shortcut: 'Alt+Mod+I',
    enabled: hasEditor,
    checked: app => !!app.editor?.viewOptions.showHidden,
    run: onEditor(editor => editor.setViewOption('showHidden', !editor.viewOptions.showHidden)),
  },
  {
    id: 'type.loremIpsum',
    label: 'Fill with Placeholder Text',
    enabled: hasTypeTarget,
    run: async app => (await operations()).fillWithPlaceholderText(app),
  },
  sizeCommand('sizeUp', 'Increase Font Size', 'Shift+Mod+.', 1),
  sizeCommand('sizeDown', 'Decrease Font Size', 'Shift+Mod+,', -1),
  sizeCommand('sizeUp5', 'Increase Font Size by 5 Steps', 'Alt+Shift+Mod+.', 5),
  sizeCommand('sizeDown5', 'Decrease Font Size by 5 Steps', 'Alt+Shift+Mod+,', -5),
  alignCommand('left', 'Align Left', 'L'),
  alignCommand('center', 'Align Center', 'C'),
  alignCommand('right', 'Align Right', 'R'),
  alignCommand('justify', 'Justify with Last Line Aligned Left', 'J'),
  alignCommand('justify-all', 'Justify All Lines', 'F'),
];

/** What standard commands do while text is edited. */
const SESSION_COMMANDS: Readonly<Record<string, (session: TypeSession) => unknown>> = {
  'edit.copy': session => session.clipboardCopy(),
  'edit.cut': session => session.clipboardCopy(true),
  'edit.paste': session => session.clipboardPaste(),
  'select.all': session => session.selectAll(),
};

/**
 * Registers the commands of the Type menu, and redirects those of the Edit menu to the text that is being
 * edited.
 */
export function installTypeMenu(app: App): void {
  app.commands.register(TYPE_COMMANDS);
  for (const [id, runOnText] of Object.entries(SESSION_COMMANDS)) {
    routeToText(app, id, runOnText);
    app.commands.wrap(id, ({ enabled }) => ({
      enabled: (_, argument) => !!activeTypeSession(app) || (enabled?.(app, argument) ?? true),
    }));
  }
  app.own(
    plug(clearings, {
      of: 'text',
      isChosen: activeTypeSession,
      clear(app) {
        const session = activeTypeSession(app);
        session?.deleteRange(session.range.start, session.range.end);
        return session;
      },
    }),
  );
  routeToText(app, 'edit.undo', session => session.undo());
  routeToText(app, 'edit.redo', session => session.undo(true));
  app.fontMenuItems = () => fontMenuItems(app);
  app.sizeMenuItems = () => sizeMenuItems(app);
}

/** Replaces the action of a command while text is edited. */
function routeToText(app: App, id: string, runOnText: (session: TypeSession) => unknown): void {
  app.commands.wrap(id, ({ run }) => ({
    run(_, argument) {
      const session = activeTypeSession(app);
      return session ? runOnText(session) : run(app, argument);
    },
  }));
}
