import type { App } from '../shell/app/app';

/** Shows one notice with all import warnings; none for an empty list. */
export function reportWarnings(app: Pick<App, 'notify'>, warnings: readonly string[]): void {
  const message = warningText(warnings);
  if (message) app.notify(message, { timeout: 6000 });
}

/** Returns the first warning, followed by the others in parentheses. */
export function warningText(warnings: readonly string[]): string {
  const [first = '', ...others] = new Set(warnings);
  if (!others.length) return first;
  return `${first} (${others.length} more note${others.length > 1 ? 's' : ''}: ${others.join(' ')})`;
}
