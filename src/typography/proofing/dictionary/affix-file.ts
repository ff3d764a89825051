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
  condition: RegExp | null;
  /** Whether it goes together with an affix at the other end. */
  cross: boolean;
  /** Flags of the word that it makes. */
  continuation: Flags | null;
}

/** What the affix file of a dictionary says, as far as it is used here. */
export interface AffixRules {
  prefixes: AffixRule[];
  suffixes: AffixRule[];
  /** Frequent mistakes and what was meant. */
  replacements: [from: string, to: string][];
  /** Marks words that are right and never suggested. */
  noSuggest: string;
  /** Marks stems that are no words by themselves. */
  needAffix: string | null;
  /** Whether a suffix may take the place of the whole stem. */
  fullStrip: boolean;
  flagMode: FlagMode;
  /** What is replaced in a word before it is looked up. */
  inputConversions: [from: string, to: string][];
  /** The letters that corrections are tried with. */
  tryCharacters: string;
  /** Letters that are taken for each other. */
  related: Flags[];
}

/** Reads an affix file in the Hunspell format; what isn't known here is left out. */
export function parseAff(text: string): AffixRules {
  const rules: AffixRules = {
    prefixes: [],
    suffixes: [],
    replacements: [],
    noSuggest: '!',
    needAffix: null,
    fullStrip: false,
    flagMode: 'char',
    inputConversions: [],
    tryCharacters: '',
    related: [],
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
      const condition = conditionOf(fields[4], kind);
      if (condition === undefined) continue;
      const [add, continuation] = splitFlags(fields[3]);
      (kind === 'PFX' ? rules.prefixes : rules.suffixes).push({
        flag: value,
        strip: orEmpty(fields[2]),
        add: orEmpty(add),
        condition,
        cross: crossing.get(`${kind} ${value}`) ?? true,
        continuation: continuation ? parseFlags(continuation, rules.flagMode) : null,
      });
    } else if (kind === 'FULLSTRIP') rules.fullStrip = true;
    else if (kind === 'MAP' && count === 2 && !/^\d+$/.test(value))
      rules.related.push(new Set(value.toLowerCase()));
    else if (kind === 'REP' && count === 3) rules.replacements.push([value, fields[2].replaceAll('_', ' ')]);
    else if (kind === 'ICONV' && count === 3) rules.inputConversions.push([value, fields[2]]);
    else if (count < 2) continue;
    else if (kind === 'FLAG') rules.flagMode = value === 'long' || value === 'num' ? value : 'char';
    else if (kind === 'NOSUGGEST') rules.noSuggest = value;
    else if (kind === 'NEEDAFFIX') rules.needAffix = value;
    else if (kind === 'TRY') rules.tryCharacters = value;
  }
  return rules;
}

/** The flags that a field of the files lists. */
export function parseFlags(field: string, mode: FlagMode): Flags {
  if (mode === 'num') return new Set(field.split(',').filter(Boolean));
  return new Set(mode === 'long' ? field.match(/[\s\S]{2}/g) : field);
}

/** An entry and its flags, which a slash divides; one at the start belongs to the entry. */
export function splitFlags(field: string): [entry: string, flags: string] {
  const slash = field.indexOf('/', 1);
  return slash < 0 ? [field, ''] : [field.slice(0, slash), field.slice(slash + 1)];
}

const orEmpty = (field: string) => (field === '0' ? '' : field);

/** Makes each condition once, since thousands of rules share a few; undefined for one that can't be read. */
function conditionReader(): (condition: string, kind: 'PFX' | 'SFX') => RegExp | null | undefined {
  const known = new Map<string, RegExp | null | undefined>([
    ['^(?:.)', null],
    ['(?:.)$', null],
  ]);
  return (condition, kind) => {
    const pattern = kind === 'PFX' ? `^(?:${condition})` : `(?:${condition})$`;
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
