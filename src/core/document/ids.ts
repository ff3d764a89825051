const runTag = Math.random().toString(36).slice(2, 6).padEnd(4, '0');
let lastId = 0;
let lastVirtualId = 0;
let virtualIdLimit = Number.POSITIVE_INFINITY;
let limitError = () => new Error('Too many generated nodes');

/** A new id: the prefix, four characters drawn for this run, and a counter shared by all prefixes. */
export function newId(prefix = 'n'): string {
  return `${prefix}${runTag}${(++lastId).toString(36)}`;
}

/** An id for a node that exists only while drawing; `base` is the node that it was generated from. */
export function newVirtualId(base = 'v'): string {
  if (lastVirtualId >= virtualIdLimit) throw limitError();
  return `${base}~${(++lastVirtualId).toString(36)}`;
}

/** How many ids for generated nodes were made so far. */
export function virtualIdCount(): number {
  return lastVirtualId;
}

/**
 * Lets `newVirtualId` throw once `limit` ids were made, unless a lower limit holds already, and gives the function
 * that puts the earlier limit back. Generators are stopped here since each of them makes an id for every copy.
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

/** The id of the document's own node that a generated one was made from, through however many copies. */
export function originOf(id: string): string {
  const end = id.indexOf('~');
  return end < 0 ? id : id.slice(0, end);
}
