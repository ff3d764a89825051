import type { Raw } from './check-values';

/**
 * Mends one type's own fields: answers the record, a mended copy, or null when it can't be that type. The rest
 * of the program trusts its records, so whatever code reads without looking must be made sure of here.
 */
export type NodeCheck = (node: Raw) => Raw | null;

/** What features check on nodes from files, by node type. */
export const nodeChecks = new Map<string, Set<NodeCheck>>();

/** Fields of nodes in which features keep paints and line settings, as in the fields of the node itself. */
export const keptStyleFields = new Set<string>();

/** Adds a feature's check of its own node type, or of its fields on another one. */
export function registerNodeCheck(type: string, check: NodeCheck): void {
  const checks = nodeChecks.get(type) ?? new Set();
  nodeChecks.set(type, checks.add(check));
}

/** Answers one field of the root, a mended value, or nothing when it can't be used. */
export type RootCheck = (value: unknown) => unknown;

/** What features check of their own fields of the root, by the names of these. */
export const rootChecks = new Map<string, RootCheck>();

export function registerRootCheck(field: string, check: RootCheck): void {
  rootChecks.set(field, check);
}
