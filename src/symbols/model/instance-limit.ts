import { type DocumentView, untilChanged } from '../../core/document/document-view';
import { isInstance } from '../../core/document/symbol-records';
import { homeOf, symbolState } from './symbol-dependencies';

/** The maximum number of nodes for one instance, including nested instances. */
const MOST_OF_ONE = 250_000;
/** The maximum number of nodes for all instances of large symbols together. Drawing them takes seconds. */
const MOST_OF_ALL = 1_500_000;
/** Smaller symbols aren't counted. */
const LARGE = 2000;

/**
 * Returns the maximum number of nodes for an instance on a layer. If all instances of large symbols exceed
 * the total limit, the largest aren't drawn.
 */
export function mostInstanceNodes(doc: DocumentView, size: number): number {
  return size <= LARGE || size > MOST_OF_ONE ? MOST_OF_ONE : limitOfLarge(homeOf(doc));
}

const limitOfLarge = untilChanged((home: DocumentView): number => {
  let [count, sum] = [0, 0];
  home.walk(node => {
    const nodes = isInstance(node) ? symbolState(home, node.symbol).size : 0;
    if (nodes <= LARGE || nodes > MOST_OF_ONE) return;
    count++;
    sum += nodes;
  });
  return sum > MOST_OF_ALL ? Math.max(LARGE, MOST_OF_ALL / count) : MOST_OF_ONE;
});
