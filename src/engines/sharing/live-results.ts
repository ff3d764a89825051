import type { LiveObject, Node } from '../../core/document/node';
import { fieldsOf } from '../../core/document/record-fields';

/*
 * The `result` of a live object, such as the shapes of an image trace, may take megabytes, and every page can
 * compute it. It is therefore only sent with new objects, not with changes.
 */

/** Returns the fields of a record to compare with those of `other`, another state of the same node. */
export function withoutResult(node: Node, other: Node): Record<string, unknown> {
  const fields = fieldsOf(node);
  if (!node.live || !isSameKind(node.live, other.live)) return fields;
  const { result: _, ...live } = node.live;
  return { ...fields, live };
}

/** Returns the new record with the result of the old one, if that has one. */
export function keepResult(old: Node, now: Node): Node {
  const result = old.live?.result;
  if (!result || !now.live || !isSameKind(old.live, now.live) || now.live.result === result) return now;
  return { ...now, live: { ...now.live, result } } as Node;
}

const isSameKind = (a: LiveObject | undefined, b: LiveObject | undefined) => !!a && a.kind === b?.kind;
