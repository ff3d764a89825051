/** The format of flags: one character each, two characters each, or numbers separated by commas. */
export type FlagMode = 'char' | 'long' | 'num';
export type Flags = ReadonlySet<string>;

/** A rule that forms a word from a stem. */
export interface AffixRule {
  /** Stems need this flag. */
  flag: string;
  /** The letters that are removed from the stem before the affix is added. */
  strip: string;
  add: string;
  /** A condition for the stem, or null. */
  cond: RegExp | null;
  /** Whether it can be combined with an affix at the other end. */
  cross: boolean;
  /** Flags of the resulting word. */
  cont: Flags | null;
}

/** The supported content of a dictionary's affix file. */
export interface AffixRules {
  pfx: AffixRule[];
  sfx: AffixRule[];
  /** Common mistakes and their corrections. */
  rep: [from: string, to: string][];
  /** Flag for correct words that are never suggested. */
  nosuggest: string;
  /** Flag for stems that aren't words by themselves. */
  needaffix: string | null;
  /** Whether a suffix may replace the whole stem. */
  fullstrip: boolean;
  flagMode: FlagMode;
  /** Replacements that are applied before looking up a word. */
  iconv: [from: string, to: string][];
  /** Letters to try in corrections. */
  tryChars: string;
  /** Groups of letters that are often confused. */
  map: Flags[];
}

/** Parses an affix file in the Hunspell format. Ignores unknown options. */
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

/** Parses the flags in a field. */
export function parseFlags(field: string, mode: FlagMode): Flags {
  if (mode === 'num') return new Set(field.split(',').filter(Boolean));
  return new Set(mode === 'long' ? field.match(/[\s\S]{2}/g) : field);
}

/** Splits a word or affix from its flags at the first slash after its first character. */
export function splitFlags(field: string, from = 1): [entry: string, flags: string] {
  const slash = field.indexOf('/', from);
  return slash < 0 ? [field, ''] : [field.slice(0, slash), field.slice(slash + 1)];
}

const orEmpty = (field: string) => (field === '0' ? '' : field);

/**
 * Returns a function that compiles conditions and caches them, since thousands of rules share a few. Its
 * result is undefined for an invalid condition.
 */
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
