import type { ServerResponse } from 'node:http';
import { HostError } from './host-error';

/** Characters of answers that may wait for their readers at once. */
const MOST_UNDER_WAY = 500_000_000;
/** Shorter ones are always sent: whoever waits for a slow reader's drawing still has their own work confirmed. */
const SHORT = 100_000;

/**
 * Answers what sends results as JSON. They lie in memory until they are read, so that a few readers who never do could end
 * the host; large ones are refused while too much is under way.
 */
export function jsonAnswers(
  mostUnderWay = MOST_UNDER_WAY,
): (response: ServerResponse, result: unknown) => void {
  let underWay = 0;
  return (response, result) => {
    if (response.destroyed) return;
    const text = JSON.stringify(result);
    if (text.length > SHORT && underWay + text.length > mostUnderWay)
      throw new HostError(503, 'busy', 'Too many people are fetching drawings right now. Please retry.');
    underWay += text.length;
    response.on('close', () => {
      underWay -= text.length;
    });
    response.writeHead(200, { 'Content-Type': 'application/json' }).end(text);
  };
}
