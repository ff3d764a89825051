/*
 * Turns a list of command ids into toggle buttons that run those commands. The buttons hold no
 * state of their own.
 */
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton } from '../../shell/ui/small-controls';
import '../controls/type-icons';
import type { TypeControl } from './type-control';

/** Builds a row of toggle buttons for commands. */
export function commandToggles(
  app: App,
  label: string,
  toggles: readonly (readonly [id: string, iconName: string, label: string])[],
): TypeControl<unknown> {
  const { commands } = app;
  const buttons = toggles.map(([id, iconName, name]) => ({
    id,
    button: iconButton(iconName, name, () => commands.run(id), { pressed: false }),
  }));
  return {
    el: buildElement(
      'div.type-toggles',
      { role: 'group', 'aria-label': label },
      buttons.map(({ button }) => button),
    ),
    // Takes the pressed and disabled states from the commands, so they also follow changes made
    // elsewhere, such as by a menu. The attributes passed in are not needed.
    refresh() {
      for (const { id, button } of buttons) {
        button.ariaPressed = String(commands.isChecked(id));
        button.disabled = !commands.isEnabled(id);
      }
    },
  };
}
