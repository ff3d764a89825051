import type { Raw } from './check-values';

/**
 * Checks the fields of a node type. Returns the record, a repaired copy, or null if it can't be used. The
 * rest of the program trusts its records, so every field that is read without a check needs one here.
 */
export type NodeCheck = (node: Raw) => Raw | null;

/** Checks that features have registered, by node type. */
export const nodeChecks = new Map<string, Set<NodeCheck>>();

/** Fields in which features store paint and stroke settings with the same names as on the node itself. */
export const keptStyleFields = new Set<string>();

/** Registers a check for a feature's node type, or for its fields on another type. */
export function registerNodeCheck(type: string, check: NodeCheck): void {
  const checks = nodeChecks.get(type) ?? new Set();
  nodeChecks.set(type, checks.add(check));
}

/** Checks a field of the root. Returns the value, a repaired one, or undefined if it can't be used. */
export type RootCheck = (value: unknown) => unknown;

/** Checks that features have registered for fields of the root. */
export const rootChecks = new Map<string, RootCheck>();

export function registerRootCheck(field: string, check: RootCheck): void {
  rootChecks.set(field, check);
}
