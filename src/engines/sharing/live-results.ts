import type { LiveObject, Node } from '../../core/document/node';
import { fieldsOf } from '../../core/document/record-fields';

/*
 * The `result` of a live object, such as the shapes of a traced picture, may weigh megabytes, and every page works it out of
 * the rest by itself. So it travels with a new object only, and no change of an option brings it along.
 */

/** The fields of a record that are compared with those of `other`, another state of the same node. */
export function withoutResult(node: Node, other: Node): Record<string, unknown> {
  const fields = fieldsOf(node);
  if (!node.live || !isSameKind(node.live, other.live)) return fields;
  const { result: _, ...live } = node.live;
  return { ...fields, live };
}

/** The new record with the result of the old one, unless that has none. */
export function keepResult(old: Node, now: Node): Node {
  const result = old.live?.result;
  if (!result || !now.live || !isSameKind(old.live, now.live) || now.live.result === result) return now;
  return { ...now, live: { ...now.live, result } } as Node;
}

const isSameKind = (a: LiveObject | undefined, b: LiveObject | undefined) => !!a && a.kind === b?.kind;
