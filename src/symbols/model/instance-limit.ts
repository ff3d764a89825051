import type { DocumentView } from '../../core/document/document-view';
import { isInstance } from '../../core/document/symbol-records';
import { homeOf, symbolState } from './symbol-dependencies';

/** As many nodes one instance may stand for, with all instances in it. */
const MOST_OF_ONE = 250_000;
/** As many all instances of large symbols together; drawing them takes seconds. */
const MOST_OF_ALL = 1_500_000;
/** Smaller symbols are no burden, however often they are shown. */
const LARGE = 2000;

const limits = new WeakMap<DocumentView, { version: number | undefined; limit: number }>();

/**
 * How many nodes an instance on a layer may stand for. Where a few records would come to so much that drawing them never
 * ends, the largest symbols are left out.
 */
export function mostInstanceNodes(doc: DocumentView, size: number): number {
  if (size <= LARGE || size > MOST_OF_ONE) return MOST_OF_ONE;
  const home = homeOf(doc);
  const version = home.nodesVersion;
  const known = limits.get(home);
  if (known && version !== undefined && known.version === version) return known.limit;
  let [count, sum] = [0, 0];
  home.walk(node => {
    const nodes = isInstance(node) ? symbolState(home, node.symbol).size : 0;
    if (nodes <= LARGE || nodes > MOST_OF_ONE) return;
    count++;
    sum += nodes;
  });
  const limit = sum > MOST_OF_ALL ? Math.max(LARGE, MOST_OF_ALL / count) : MOST_OF_ONE;
  limits.set(home, { version, limit });
  return limit;
}
