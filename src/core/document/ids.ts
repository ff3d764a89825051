const runTag = Math.random().toString(36).slice(2, 6).padEnd(4, '0');
let lastId = 0;
let lastVirtualId = 0;
let virtualIdLimit = Number.POSITIVE_INFINITY;
let limitError = () => new Error('Too many generated nodes');

/**
 * Returns a new id: the prefix, four random characters for this run, and a counter shared by all prefixes.
 */
export function newId(prefix = 'n'): string {
  return `${prefix}${runTag}${(++lastId).toString(36)}`;
}

/**
 * Returns an id for a node that exists only while drawing. `base` is the id of the node that it was generated
 * from.
 */
export function newVirtualId(base = 'v'): string {
  if (lastVirtualId >= virtualIdLimit) throw limitError();
  return `${base}~${(++lastVirtualId).toString(36)}`;
}

/** Returns the number of ids created for generated nodes so far. */
export function virtualIdCount(): number {
  return lastVirtualId;
}

/**
 * Makes `newVirtualId` throw after `limit` ids, unless a lower limit is already set. Returns a function that
 * restores the previous limit. This stops generators that create too many nodes, since each copy needs an id.
 */
export function limitVirtualIds(limit: number, error: () => Error): () => void {
  const [outerLimit, outerError] = [virtualIdLimit, limitError];
  if (limit < virtualIdLimit) {
    virtualIdLimit = limit;
    limitError = error;
  }
  return () => {
    virtualIdLimit = outerLimit;
    limitError = outerError;
  };
}

export function isVirtualId(id: unknown): boolean {
  return typeof id === 'string' && id.includes('~');
}

/**
 * Returns the id of the document's own node that a generated one comes from, however many copies lie between.
 */
export function originOf(id: string): string {
  const end = id.indexOf('~');
  return end < 0 ? id : id.slice(0, end);
}
