import { topDialog } from '../../shell/ui/top-dialog';

const INPUTS = /^(key|pointer|mouse|click|dblclick|touch|input|change)/;

/**
 * Whether what happens now comes from the user's hand on the window, and not from a command that has waited for a dialog,
 * a file or a result.
 */
export function isUserInput(): boolean {
  const { event } = window;
  if (!event?.isTrusted || !INPUTS.test(event.type) || topDialog()) return false;
  return !(event.target instanceof HTMLInputElement && event.target.type === 'file');
}
