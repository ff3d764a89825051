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

/** What programs write and what strangers would, for formats that are made of words. */
const WORDS = [
  '0',
  '-1',
  '1e300',
  '-1e9',
  '2147483648',
  '99999999999999999999',
  'NaN',
  '1e-300',
  '65536',
  '__proto__',
  'constructor',
  '<script>alert(1)</script>',
  '../../etc/passwd',
  '"',
  "'",
  ';',
  '\0',
  '\n',
  '(',
  ')',
  '<<',
  '>>',
  '[',
  ']',
  '{',
  '}',
  'https://foreign.example/a.png',
  '',
];

/** A copy with some words and lines taken away, doubled, moved, or made what no program writes. */
export function damageText(text: string, random: Random): string {
  const words = text.split(/(?<=[\s,;=<>"()[\]{}/])|(?=[\s,;=<>"()[\]{}/])/);
  for (let i = Math.ceil(random() * 6); i > 0; i--) {
    const at = Math.floor(random() * words.length);
    const kind = random();
    if (kind < 0.4) words[at] = pick(WORDS, random);
    else if (kind < 0.7) words[at] = pick(words, random);
    else {
      const length = Math.floor(random() * 40);
      const part = words.slice(at, at + length);
      if (kind < 0.8) words.splice(at, length);
      else words.splice(Math.floor(random() * words.length), 0, ...part);
    }
  }
  return words.join('');
}

/** Changes ids, lists, types, numbers and nesting somewhere in file data, in place. */
export function damageData(data: Tree, random: Random): void {
  const ids = idsIn(data);
  for (let i = Math.ceil(random() * 6); i > 0; i--) {
    const places: [Tree, string][] = [];
    collect(data, places);
    if (!places.length) return;
    const [owner, key] = pick(places, random);
    const members = owner as Record<string, unknown>;
    members[key] = damageValue(members[key], ids, random);
    if (random() < 0.1) delete members[key];
  }
}

/** By which the records of a file name each other. */
function idsIn(data: Tree): string[] {
  if ('nodes' in data && typeof data.nodes === 'object') return Object.keys(data.nodes!);
  const places: [Tree, string][] = [];
  collect(data, places);
  const ids = places.flatMap(([owner, key]) =>
    key === 'id' ? String((owner as unknown as { id: unknown }).id) : [],
  );
  return ids.length ? ids : ['x'];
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
