import type { Node } from '../../core/document/node';
import { repairTree } from '../../core/document/repair-tree';
import { checkNode } from './check-nodes';
import { checkRoot } from './check-root';
import { isRecord } from './check-values';

/**
 * Checks an untrusted record from a file, collaborator, library, action, or script. Returns the same record
 * if it is valid, else a repaired copy, or null if it isn't a node. Callers that must not repair reject
 * anything but the same record.
 */
export function checkRecord(id: string, record: unknown): Node | null {
  const named = withId(id, record);
  if (id === 'root') return isRecord(named) ? checkRoot(named) : null;
  const node = checkNode(named);
  return node?.type === 'root' ? null : node;
}

const withId = (id: string, record: unknown) =>
  isRecord(record) && record.id !== id ? { ...record, id } : record;

/**
 * Checks the records of a whole tree and repairs its structure. `repaired` counts what was removed or
 * repaired. Ids are untrusted, so they are only used as keys of maps, never of plain objects. Throws if the
 * tree is nested too deeply.
 */
export function checkRecords(records: Iterable<readonly [id: string, record: unknown]>): {
  nodes: Map<string, Node>;
  repaired: number;
} {
  const nodes = new Map<string, Node>();
  let repaired = 0;
  for (const [id, given] of records) {
    const record = withId(id, given);
    const node = checkRecord(id, record);
    // A root with missing settings only comes from an older version.
    if (node !== record && id !== 'root') repaired++;
    if (node) nodes.set(id, node);
  }
  return { nodes, repaired: repaired + repairTree(nodes) };
}
