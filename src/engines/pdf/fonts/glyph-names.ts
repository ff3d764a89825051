import { once } from '../../../base/once';
import glyphNames from './tables/glyph-names.txt?raw';
import { readTable } from './tables/read-table';

/**
 * Better characters for some names. The general list has private or old ones for them, which few fonts
 * support.
 */
const BETTER = {
  Omega: 'Ω',
  dotlessj: 'ȷ',
  copyrightserif: '©',
  registerserif: '®',
  trademarkserif: '™',
  copyrightsans: '©',
  registersans: '®',
  trademarksans: '™',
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

/**
 * Returns the text for a glyph name, which may be empty. Dingbats have their own list, since other fonts use
 * the same names.
 */
export function glyphNameToUnicode(name: string, isDingbat = false): string {
  if (!name) return '';
  const { general, dingbats } = lists();
  const known = (isDingbat && dingbats.get(name)) || general.get(name);
  if (known) {
    // Small capitals and old-style figures become normal characters. Only old fonts have private ones for
    // them.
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
