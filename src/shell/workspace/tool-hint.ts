import { withLocalKeys } from '../commands/shortcuts';
import { buildElement } from '../ui/build-element';

/** Matches the user action at the start of a hint, such as "Drag", "Alt+Shift+Click" or "Hold Space". */
const ACTION =
  /^(?:[A-Z][\w+]*\+)?(?:Click|Drag|Double-click|Up\/Down Arrow|Left\/Right Arrow|Enter|Esc|Option|Shift|Space|\[ and \]|Press F|Hold \w+)(?!\w)/;

/** Formats the hint of a tool: separates its alternatives and emphasizes the actions. */
export function toolHint(text: string): HTMLElement[] {
  if (!text) return [];
  return text.split(' | ').map((alternative, i) => {
    const action = ACTION.exec(alternative)?.[0] ?? '';
    return buildElement(
      'span',
      i > 0 && buildElement('span.hint-separator', { 'aria-hidden': 'true' }, '|'),
      action && buildElement('b', withLocalKeys(action)),
      withLocalKeys(alternative.slice(action.length)),
    );
  });
}
