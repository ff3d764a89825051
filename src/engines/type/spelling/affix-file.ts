/** How the flags of an entry are written: one character each, two, or numbers between commas. */
export type FlagMode = 'char' | 'long' | 'num';
export type Flags = ReadonlySet<string>;

/** One way to make a word of a stem. */
export interface AffixRule {
  /** Which stems it applies to: those that carry the flag. */
  flag: string;
  /** What the stem loses before it gets the affix. */
  strip: string;
  add: string;
  /** What the stem has to look like; null where any will do. */
  cond: RegExp | null;
  /** Whether it goes together with an affix at the other end. */
  cross: boolean;
  /** Flags of the word that it makes. */
  cont: Flags | null;
}

/** What the affix file of a dictionary says, as far as it is used here. */
export interface AffixRules {
  pfx: AffixRule[];
  sfx: AffixRule[];
  /** Frequent mistakes and what was meant. */
  rep: [from: string, to: string][];
  /** Marks words that are right and never suggested. */
  nosuggest: string;
  /** Marks stems that are no words by themselves. */
  needaffix: string | null;
  /** Whether a suffix may take the place of the whole stem. */
  fullstrip: boolean;
  flagMode: FlagMode;
  /** What is replaced in a word before it is looked up. */
  iconv: [from: string, to: string][];
  /** The letters that corrections are tried with. */
  tryChars: string;
  /** Letters that are taken for each other. */
  map: Flags[];
}

/** Reads an affix file in the Hunspell format; what isn't known here is left out. */
export function parseAff(text: string): AffixRules {
  const rules: AffixRules = {
    pfx: [],
    sfx: [],
    rep: [],
    nosuggest: '!',
    needaffix: null,
    fullstrip: false,
    flagMode: 'char',
    iconv: [],
    tryChars: '',
    map: [],
  };
  const crossing = new Map<string, boolean>();
  const conditionOf = conditionReader();
  for (const line of text.split(/\r?\n/)) {
    const fields = line
      .replace(/(^|\s)#.*/, '')
      .trim()
      .split(/\s+/);
    const [kind, value] = fields;
    const count = fields.length;
    if (kind === 'PFX' || kind === 'SFX') {
      if (count === 4 && /^[YN]$/.test(fields[2])) crossing.set(`${kind} ${value}`, fields[2] === 'Y');
      if (count < 5) continue;
      const cond = conditionOf(fields[4], kind);
      if (cond === undefined) continue;
      const [add, cont] = splitFlags(fields[3], 0);
      (kind === 'PFX' ? rules.pfx : rules.sfx).push({
        flag: value,
        strip: orEmpty(fields[2]),
        add: orEmpty(add),
        cond,
        cross: crossing.get(`${kind} ${value}`) ?? true,
        cont: cont ? parseFlags(cont, rules.flagMode) : null,
      });
    } else if (kind === 'FULLSTRIP') rules.fullstrip = true;
    else if (kind === 'MAP' && count === 2 && !/^\d+$/.test(value))
      rules.map.push(new Set(value.toLowerCase()));
    else if (kind === 'REP' && count === 3) rules.rep.push([value, fields[2].replaceAll('_', ' ')]);
    else if (kind === 'ICONV' && count === 3) rules.iconv.push([value, fields[2]]);
    else if (count < 2) continue;
    else if (kind === 'FLAG') rules.flagMode = value === 'long' || value === 'num' ? value : 'char';
    else if (kind === 'NOSUGGEST') rules.nosuggest = value;
    else if (kind === 'NEEDAFFIX') rules.needaffix = value;
    else if (kind === 'TRY') rules.tryChars = value;
  }
  return rules;
}

/** The flags that a field of the files lists. */
export function parseFlags(field: string, mode: FlagMode): Flags {
  if (mode === 'num') return new Set(field.split(',').filter(Boolean));
  return new Set(mode === 'long' ? field.match(/[\s\S]{2}/g) : field);
}

/** A word or affix and its flags, which the first slash divides; one in front of a word belongs to it. */
export function splitFlags(field: string, from = 1): [entry: string, flags: string] {
  const slash = field.indexOf('/', from);
  return slash < 0 ? [field, ''] : [field.slice(0, slash), field.slice(slash + 1)];
}

const orEmpty = (field: string) => (field === '0' ? '' : field);

/** Reads each condition once, since thousands of rules share a few; undefined for one that can't be read. */
function conditionReader(): (cond: string, kind: 'PFX' | 'SFX') => RegExp | null | undefined {
  const known = new Map<string, RegExp | null | undefined>([
    ['^(?:.)', null],
    ['(?:.)$', null],
  ]);
  return (cond, kind) => {
    const pattern = kind === 'PFX' ? `^(?:${cond})` : `(?:${cond})$`;
    if (!known.has(pattern)) known.set(pattern, compile(pattern));
    return known.get(pattern);
  };
}

function compile(pattern: string): RegExp | undefined {
  try {
    return new RegExp(pattern, 'u');
  } catch {
    return undefined;
  }
}
