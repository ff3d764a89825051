const runTag = Math.random().toString(36).slice(2, 6).padEnd(4, '0');
let lastId = 0;
let lastVirtualId = 0;

/** A new id: the prefix, four characters drawn for this run, and a counter shared by all prefixes. */
export function newId(prefix = 'n'): string {
  return `${prefix}${runTag}${(++lastId).toString(36)}`;
}

/** An id for a node that exists only while drawing; `base` is the node that it was generated from. */
export function newVirtualId(base = 'v'): string {
  return `${base}~${(++lastVirtualId).toString(36)}`;
}

export function isVirtualId(id: unknown): boolean {
  return typeof id === 'string' && id.includes('~');
}
