import type { ServerResponse } from 'node:http';
import { HostError } from './host-error';

/** Bytes of answers that may wait for their readers at once. */
const MOST_UNDER_WAY = 500_000_000;
/** Shorter ones are always sent: whoever waits for a slow reader's drawing still has their own work confirmed. */
const SHORT = 100_000;

/** An answer that another process has written, in the pieces in which it came. */
export class WrittenJson {
  readonly pieces: readonly Buffer[];

  constructor(pieces: readonly Buffer[]) {
    this.pieces = pieces;
  }
}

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
    // As bytes it lies there once: node keeps a text beside the bytes that it makes of it.
    const pieces = result instanceof WrittenJson ? result.pieces : [Buffer.from(JSON.stringify(result))];
    const length = pieces.reduce((sum, piece) => sum + piece.length, 0);
    if (length > SHORT && underWay + length > mostUnderWay)
      throw new HostError(503, 'busy', 'Too many people are fetching drawings right now. Please retry.');
    underWay += length;
    response.on('close', () => {
      underWay -= length;
    });
    response.writeHead(200, { 'Content-Type': 'application/json', 'Content-Length': length });
    for (const piece of pieces.slice(0, -1)) response.write(piece);
    response.end(pieces.at(-1));
  };
}
