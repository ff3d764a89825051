import type { ServerResponse } from 'node:http';
import { HostError } from './host-error';

/** Characters of answers that may wait for their readers at once. */
const MOST_UNDER_WAY = 500_000_000;
/** Shorter ones are always sent: whoever waits for a slow reader's drawing still has their own work confirmed. */
const SHORT = 100_000;

/**
 * Answers what sends results as JSON, which they may be already. They lie in memory until they are read, so that a few readers who never do could end
 * the host; large ones are refused while too much is under way.
 */
export function jsonAnswers(
  mostUnderWay = MOST_UNDER_WAY,
): (response: ServerResponse, result: unknown) => void {
  let underWay = 0;
  return (response, result) => {
    if (response.destroyed) return;
    const refuseBeyond = (length: number) => {
      if (length > SHORT && underWay + length > mostUnderWay)
        throw new HostError(503, 'busy', 'Too many people are fetching drawings right now. Please retry.');
    };
    // Making the text of a drawing holds up everybody else.
    if (underWay > mostUnderWay / 2 && !(result instanceof Uint8Array)) refuseBeyond(leastLength(result));
    // As bytes it lies there once: node keeps a text beside the bytes that it makes of it.
    const bytes = result instanceof Uint8Array ? result : Buffer.from(JSON.stringify(result));
    refuseBeyond(bytes.length);
    underWay += bytes.length;
    response.on('close', () => {
      underWay -= bytes.length;
    });
    response.writeHead(200, { 'Content-Type': 'application/json' }).end(bytes);
  };
}

/** How long the text will be at least: what makes an answer long are the pictures in it. */
function leastLength(value: unknown, depth = 5): number {
  if (typeof value === 'string') return value.length;
  if (typeof value !== 'object' || !value || !depth) return 0;
  return Object.values(value).reduce((sum: number, each) => sum + leastLength(each, depth - 1), 0);
}
