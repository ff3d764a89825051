/*
 * Builds a row of buttons that run app commands, and hands back a function that matches them to
 * what is currently enabled. Creating the row doesn't call it, so the caller has to refresh once
 * at the start and after changes.
 */
import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import './live-controls.css';

/** Creates buttons for commands. Those in `rare` are hidden while they are disabled. */
export function commandButtons(
  app: App,
  commands: Readonly<Record<string, string>>,
  rare: readonly string[] = [],
): { el: HTMLElement; refresh(): void } {
  const buttons = Object.entries(commands).map(([id, label]) => {
    const run = () => app.commands.run(id);
    return { id, el: buildElement('button.btn', { type: 'button', onclick: run }, label) };
  });
  return {
    el: buildElement(
      'div.section-buttons',
      buttons.map(({ el }) => el),
    ),
    refresh() {
      for (const { id, el } of buttons) {
        el.disabled = !app.commands.isEnabled(id);
        // Relies on the line above: a rare button reappears as soon as its command is enabled.
        el.hidden = el.disabled && rare.includes(id);
      }
    },
  };
}
