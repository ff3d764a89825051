import type { DocumentView } from '../../core/document/document-view';
import { isInstance } from '../../core/document/symbol-records';
import { homeOf, symbolState } from './symbol-dependencies';

/** The maximum number of nodes for one instance, including nested instances. */
const MOST_OF_ONE = 250_000;
/** The maximum number of nodes for all instances of large symbols together. Drawing them takes seconds. */
const MOST_OF_ALL = 1_500_000;
/** Smaller symbols aren't counted. */
const LARGE = 2000;

const limits = new WeakMap<DocumentView, { version: number | undefined; limit: number }>();

/**
 * Returns the maximum number of nodes for an instance on a layer. If all instances of large symbols exceed
 * the total limit, the largest aren't drawn.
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
