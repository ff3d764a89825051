import type { ServerResponse } from 'node:http';
import { HostError } from './host-error';

/** Total bytes of answers that may wait for slow clients. */
const MOST_UNDER_WAY = 500_000_000;
/** Shorter answers are always sent, so that saving work doesn't fail while large answers wait. */
const SHORT = 100_000;

/** JSON written by another process, in the pieces in which it arrived. */
export class WrittenJson {
  readonly pieces: readonly Buffer[];

  constructor(pieces: readonly Buffer[]) {
    this.pieces = pieces;
  }
}

/**
 * Returns a function that sends results as JSON. Answers stay in memory until they are read, and a few
 * clients that never read could exhaust it. So large answers are refused while too many bytes are waiting.
 */
export function jsonAnswers(
  mostUnderWay = MOST_UNDER_WAY,
): (response: ServerResponse, result: unknown) => void {
  let underWay = 0;
  return (response, result) => {
    if (response.destroyed) return;
    // Sent as bytes, since Node would keep a string in memory beside its encoded copy.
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
