import glyphNames from './tables/glyph-names.txt?raw';
import { once, readTable } from './tables/read-table';

/** Names that the general list gives a private character, or an older one that fonts seldom have. */
const BETTER = {
  ...{ Omega: 'Ω', dotlessj: 'ȷ' },
  ...{ copyrightserif: '©', registerserif: '®', trademarkserif: '™' },
  ...{ copyrightsans: '©', registersans: '®', trademarksans: '™' },
};

const lists = once(() => {
  const tables = readTable(glyphNames);
  const read = (part: string) =>
    tables.get(part)!.map((word): [string, string] => {
      const [name, codes] = word.split('=');
      return [name, String.fromCodePoint(...codes.split('_').map(code => Number.parseInt(code, 16)))];
    });
  return {
    general: new Map([...read('general'), ...Object.entries(BETTER)]),
    dingbats: new Map(read('ZapfDingbats')),
  };
});

const VARIANT = /^(.+)(?:small|oldstyle|superior|inferior|fitted)$/;

/** The text that a glyph's name stands for, perhaps none. Names of dingbats are numbers that other fonts use, too. */
export function glyphNameToUnicode(name: string, isDingbat = false): string {
  if (!name) return '';
  const { general, dingbats } = lists();
  const known = (isDingbat && dingbats.get(name)) || general.get(name);
  if (known) {
    // Small capitals and old figures are the characters that they look like; only old fonts have others for them.
    const [, plain] = (known >= '\uf600' && VARIANT.exec(name)) || [];
    return (plain && glyphNameToUnicode(plain)) || known;
  }
  const dot = name.indexOf('.');
  if (dot > 0) return glyphNameToUnicode(name.slice(0, dot), isDingbat);
  if (name.includes('_'))
    return name
      .split('_')
      .map(part => glyphNameToUnicode(part, isDingbat))
      .join('');
  const units = /^uni((?:[\dA-Fa-f]{4})+)/.exec(name)?.[1].match(/.{4}/g);
  if (units) return String.fromCharCode(...units.map(unit => Number.parseInt(unit, 16)));
  const code = Number.parseInt(/^u([\dA-Fa-f]{4,6})$/.exec(name)?.[1] ?? '', 16);
  return code <= 0x10ffff ? String.fromCodePoint(code) : '';
}
