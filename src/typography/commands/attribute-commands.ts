import type { Mixed } from '../../core/document/paint-types';
import type { CharAttrs, ParaAttrs } from '../../core/document/text-types';
import type { App } from '../../shell/app/app';
import type { Command } from '../../shell/commands/command';
import { hasEditor } from '../../shell/commands/conditions';
import {
  getCharAttrs,
  getParaAttrs,
  setCharAttrs,
  setParaAttrs,
} from '../../type/attributes/type-attributes';
import type { Choice } from '../attribute-choices';
import type { TypePanelSwitch } from '../panel-preferences';

/** Commands that change an attribute of the targeted text. By default, the label is also the undo text. */

/** Creates a command that sets an attribute, or resets it if all of the text has it. */
export function charToggleCommand<Key extends keyof CharAttrs>(
  id: string,
  label: string,
  key: Key,
  [on, off]: readonly [on: CharAttrs[Key], off: CharAttrs[Key]],
  shortcut?: string,
): Command {
  const isOn = (app: App) => getCharAttrs(app)?.[key] === on;
  return {
    id,
    label,
    shortcut,
    enabled: hasEditor,
    checked: isOn,
    run: app => setCharAttrs(app, { [key]: isOn(app) ? off : on }, { label }),
  };
}

export function paraToggleCommand(id: string, label: string, key: keyof ParaAttrs): Command {
  const isOn = (app: App) => getParaAttrs(app)?.[key] === true;
  return {
    id,
    label,
    enabled: hasEditor,
    checked: isOn,
    run: app => setParaAttrs(app, { [key]: !isOn(app) }, { label }),
  };
}

/** Creates a command for each value of a character attribute. */
export function charChoiceCommands<Key extends keyof CharAttrs>(
  prefix: string,
  key: Key,
  choices: readonly Choice<CharAttrs[Key]>[],
  undoText: string,
): Command[] {
  return choiceCommands(prefix, choices, {
    current: app => getCharAttrs(app)?.[key],
    choose: (app, value) => setCharAttrs(app, { [key]: value }, { label: undoText }),
  });
}

/** Creates a command for each value of a paragraph attribute. */
export function paraChoiceCommands<Key extends keyof ParaAttrs>(
  prefix: string,
  key: Key,
  choices: readonly Choice<ParaAttrs[Key]>[],
  undoText?: string,
): Command[] {
  return choiceCommands(prefix, choices, {
    current: app => getParaAttrs(app)?.[key],
    choose: (app, value, label) => setParaAttrs(app, { [key]: value }, { label: undoText ?? label }),
  });
}

export function choiceCommands<Value>(
  prefix: string,
  choices: readonly Choice<Value>[],
  attribute: {
    current(app: App): Value | Mixed | undefined;
    choose(app: App, value: Value, label: string): unknown;
  },
): Command[] {
  return choices.map(({ value, label }) => ({
    id: `${prefix}.${value}`,
    label,
    choice: true,
    enabled: hasEditor,
    checked: app => attribute.current(app) === value,
    run: app => attribute.choose(app, value, label),
  }));
}

/** Creates a command that shows or hides controls of the type panels. */
export function prefToggleCommand(id: string, label: string, key: TypePanelSwitch): Command {
  return {
    id,
    label,
    checked: ({ prefs }) => prefs.get(key),
    run({ prefs, dock }) {
      prefs.set(key, !prefs.get(key));
      dock?.update();
    },
  };
}
