/*
 * Builds the form for an action's options and turns its controls into a plain record. The shortcut
 * field keeps its own state: key presses are checked for conflicts before they replace the stored
 * shortcut, and the form reads that stored value when it is confirmed. Nothing is written to the
 * action here; the caller receives the options.
 */
import { IS_MAC } from '../../base/platform';
import type { App } from '../../shell/app/app';
import { keyEventShortcut } from '../../shell/commands/shortcut-sets';
import { shortcutDisplay } from '../../shell/commands/shortcuts';
import { buildElement } from '../../shell/ui/build-element';
import { askEntries, EntryError, formKit } from '../../shell/ui/form-kit';
import type { Action, ActionSet } from './action-records';
import { shortcutConflict } from './action-shortcuts';

/** Button colors, in menu order. */
const ACTION_COLORS: readonly { value: string; label: string }[] = [
  'None',
  'Red',
  'Orange',
  'Yellow',
  'Green',
  'Blue',
  'Violet',
  'Gray',
].map(label => ({ value: label.toLowerCase(), label }));

const HELP = 'Function keys with or without modifiers work best. Backspace clears.';

/**
 * An empty shortcut and the color 'none' mean that the action has none; giveOptions stores both as
 * undefined. The set is given by its ID, not its name.
 */
export interface ActionOptions {
  name: string;
  set: string;
  shortcut: string;
  color: string;
}

/** Asks for an action's name, set, shortcut and color. */
export function askActionOptions(
  app: App,
  sets: readonly ActionSet[],
  now: Partial<Action> & { title: string; okLabel: string; set: string; commandId: string },
): Promise<ActionOptions | undefined> {
  const name = buildElement('input', { type: 'text', value: now.name ?? '' });
  const set = formKit.select(
    sets.map(each => ({ value: each.id, label: each.name })),
    now.set,
  );
  const color = formKit.select(ACTION_COLORS, now.color ?? 'none');
  const shortcut = shortcutField(app, now.shortcut ?? '', now.commandId);
  return askEntries(app, {
    title: now.title,
    okLabel: now.okLabel,
    body: [
      formKit.row('Name', name),
      formKit.row('Set', set),
      shortcut.el,
      formKit.row('Button Color', color),
    ],
    initialFocus: name,
    read() {
      const given = name.value.trim();
      // The error carries the input at fault along with the message. A name of nothing but spaces
      // counts as empty.
      if (!given) throw new EntryError('Enter a name.', name);
      return { name: given, set: set.value, shortcut: shortcut.get(), color: color.value };
    },
  });
}

/** Returns a field that records a pressed shortcut, unless it is already in use. */
function shortcutField(app: App, first: string, commandId: string): { el: HTMLElement; get(): string } {
  // Holds the shortcut in its stored form, while the input shows the display form. The two must
  // change together, which take ensures.
  let shortcut = first;
  const say = (text: string): void => {
    const help = el.querySelector('.form-help');
    if (help) help.textContent = text;
  };
  const take = (taken: string, text: string): void => {
    shortcut = taken;
    input.value = shortcutDisplay(taken);
    say(text);
  };
  const input = buildElement('input', {
    type: 'text',
    readonly: true,
    placeholder: 'Press a key combination',
    value: shortcutDisplay(first),
    onkeydown: (event: KeyboardEvent) => {
      const { key } = event;
      // These keys keep their usual jobs of moving the focus, canceling and confirming, so they
      // can't be recorded, even with modifiers.
      if (['Tab', 'Escape', 'Enter'].includes(key)) return;
      event.preventDefault();
      // Keeps the combination from also reaching key handlers further up the page while it is
      // being recorded.
      event.stopPropagation();
      // With a modifier, Backspace and Delete go on to be recorded like other keys.
      const isBare = !event.ctrlKey && !event.metaKey && !event.altKey && !event.shiftKey;
      if (isBare && (key === 'Backspace' || key === 'Delete')) {
        take('', 'No shortcut.');
        return;
      }
      const pressed = keyEventShortcut(event, IS_MAC);
      if (!pressed) return;
      const owner = shortcutConflict(app, pressed, commandId);
      // A conflict changes the help text alone; the earlier shortcut stays in place.
      if (owner) say(`${shortcutDisplay(pressed)} is used by ${owner}. Choose another.`);
      else take(pressed, HELP);
    },
  });
  const el = formKit.row('Shortcut', input, { help: HELP });
  // Lets screen readers announce conflicts and the cleared state, which appear as changes of the
  // help text.
  el.querySelector('.form-help')?.setAttribute('aria-live', 'polite');
  return { el, get: () => shortcut };
}
