type Tree = Record<string, unknown> | unknown[];
type Random = () => number;

const pick = <T>(list: readonly T[], random: Random): T => list[Math.floor(random() * list.length)];

/** A copy with some bytes changed, cut off or doubled. */
export function damageBytes(bytes: Uint8Array, random: Random): Uint8Array {
  const damaged = Uint8Array.from(bytes);
  for (let i = Math.ceil(random() * 8); i > 0; i--)
    damaged[Math.floor(random() * damaged.length)] = Math.floor(random() * 256);
  return random() < 0.1 ? damaged.subarray(0, Math.floor(random() * damaged.length)) : damaged;
}

/** Changes ids, lists, types, numbers and nesting somewhere in file data, in place. */
export function damageData(data: Tree, random: Random): void {
  const ids = Object.keys((data as { nodes: object }).nodes);
  for (let i = Math.ceil(random() * 6); i > 0; i--) {
    const places: [Tree, string][] = [];
    collect(data, places);
    const [owner, key] = pick(places, random);
    const members = owner as Record<string, unknown>;
    members[key] = damageValue(members[key], ids, random);
    if (random() < 0.1) delete members[key];
  }
}

function collect(tree: unknown, places: [Tree, string][]): void {
  if (typeof tree !== 'object' || tree === null) return;
  for (const [key, value] of Object.entries(tree)) {
    places.push([tree as Tree, key]);
    collect(value, places);
  }
}

const NUMBERS = [0, -1, 0.5, 1e-300, 1e300, 1e20, -1e9, 2 ** 31, 1000, Number.NaN];

/** Wherever this becomes a style, the page asks a stranger's server for it. */
const FOREIGN = 'url(https://foreign.example/a.png)';

function damageValue(value: unknown, ids: string[], random: Random): unknown {
  const kind = random();
  if (kind < 0.1) return pick([null, true, '', 'x', 7, [], {}, [[]], { type: 'path' }], random);
  if (kind < 0.15) return deep(value, random);
  if (typeof value === 'number') return pick(NUMBERS, random);
  if (typeof value === 'string') return pick([...ids, 'root', value + value, FOREIGN], random);
  if (Array.isArray(value)) {
    const list = [...value, ...value, pick(ids, random), ...ids];
    return list.filter(() => random() < 0.7);
  }
  if (typeof value !== 'object' || value === null) return pick(ids, random);
  const entries = Object.entries(value);
  const values = entries.map(([, member]) => member);
  return Object.fromEntries(entries.map(([key]) => [key, pick(values, random)]));
}

function deep(value: unknown, random: Random): unknown {
  let nested = value;
  for (let i = random() * 1000; i > 0; i--) nested = random() < 0.5 ? [nested] : { children: nested };
  return nested;
}
