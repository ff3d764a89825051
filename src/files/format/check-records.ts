import type { Node } from '../../core/document/node';
import { repairTree } from '../../core/document/repair-tree';
import { checkNode } from './check-nodes';
import { checkRoot } from './check-root';
import { isRecord } from './check-values';

/**
 * The door for records, whoever brings them: a file, a colleague, a library, an action or a script. Answers the record as
 * the program may read it: the same one when it is sound, else a mended copy, or null for what is no node. Whoever may
 * not mend refuses what isn't the same.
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
 * The same for records that make a tree, which is mended too; `repaired` counts what had to go. Ids come from outside,
 * so they are keys of maps and never of plain objects. Throws when the tree is too deep for anybody to walk it.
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
    // A root without some setting is only an old one.
    if (node !== record && id !== 'root') repaired++;
    if (node) nodes.set(id, node);
  }
  return { nodes, repaired: repaired + repairTree(nodes) };
}
