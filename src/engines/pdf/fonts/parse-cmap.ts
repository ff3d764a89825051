/*
 * Turns the text of an embedded CMap into a `CMap` by reacting to commands in a stream of tokens.
 * The main loop remembers operands until a command needs them. At a `begin…` command, it passes
 * its lexer to a helper that consumes the block through its `end…`, so the loop goes on right
 * after it. The block's items then become codespaces or mappings, with codes as numbers.
 */
import { PdfLexer } from '../objects/lexer';
import { EOF, isCommand, PdfCommand, PdfName } from '../objects/values';
import { CMap } from './cmap';

export interface CMapOptions {
  /** Whether codes map to text instead of glyph numbers. */
  toUnicode?: boolean;
  /** Returns a CMap on which this one is based. */
  resolveUse?: (name: string) => CMap | null;
}

/** An item in a block: a number, string, name or list. */
type Item = number | string | PdfName | Item[];

/** Parses a CMap that is embedded in a file. Ignores invalid parts. */
export function parseCMap(bytes: Uint8Array, { toUnicode = false, resolveUse }: CMapOptions = {}): CMap {
  const cmap = new CMap();
  const lexer = new PdfLexer(bytes);
  /** The last two operands. */
  let last: unknown[] = [];
  const used: CMap[] = [];
  for (let token = lexer.next(); token !== EOF; token = lexer.next()) {
    if (!(token instanceof PdfCommand)) {
      // After `/WMode 1`, this holds the name and the number, which is what `def` needs.
      last = [last.at(-1), token];
      continue;
    }
    const [before, operand] = last;
    const block = /^begin(codespace|cid|bf|notdef)(range|char)$/.exec(token.cmd);
    if (block) {
      // Blocks of other kinds are read as well, so that their tokens don't count as operands.
      const items = readBlock(lexer);
      if (block[1] === 'codespace') addCodespace(cmap, items);
      else if (block[1] === (toUnicode ? 'bf' : 'cid')) addMappings(cmap, items, block[2] === 'range');
    } else if (token.cmd === 'usecmap' && operand instanceof PdfName) {
      const other = resolveUse?.(operand.name);
      if (other) used.push(other);
    } else if (token.cmd === 'def') {
      if (before instanceof PdfName && before.name === 'WMode' && operand === 1) cmap.vertical = true;
      last = [];
    }
  }
  // The CMap's own mappings take precedence.
  for (const other of used) cmap.add(other);
  return cmap;
}

function readBlock(lexer: PdfLexer): Item[] {
  const items: Item[] = [];
  let list: Item[] | null = null;
  for (let token = lexer.next(); token !== EOF; token = lexer.next()) {
    // An open list is already in `items`, so what is added to it here shows up there too.
    if (!(token instanceof PdfCommand)) (list ?? items).push(token);
    else if (token.cmd.startsWith('end')) break;
    else if (isCommand(token, '[')) items.push((list = []));
    else if (isCommand(token, ']')) list = null;
  }
  return items;
}

function addCodespace(cmap: CMap, items: readonly Item[]): void {
  for (let i = 0; i + 1 < items.length; i += 2) {
    const [lo, hi] = [items[i], items[i + 1]];
    if (typeof lo === 'string' && typeof hi === 'string' && hi)
      cmap.codespace.push({ bytes: hi.length, lo: codeOf(lo), hi: codeOf(hi) });
  }
}

function addMappings(cmap: CMap, items: readonly Item[], areRanges: boolean): void {
  const step = areRanges ? 3 : 2;
  // An incomplete group at the end is dropped.
  for (let i = 0; i + step <= items.length; i += step) {
    const lo = items[i];
    const hi = areRanges ? items[i + 1] : lo;
    const target = items[i + step - 1];
    if (typeof lo !== 'string' || typeof hi !== 'string') continue;
    const start = Array.isArray(target)
      ? target.map(textOf)
      : typeof target === 'number'
        ? target
        : textOf(target);
    if (areRanges) cmap.ranges.push({ lo: codeOf(lo), hi: codeOf(hi), start });
    else if (!Array.isArray(start)) cmap.map.set(codeOf(lo), start);
  }
}

function codeOf(text: string): number {
  // The first byte is the highest: bytes 1 and 2 give 1 * 256 + 2 = 258. Multiplying, unlike
  // shifting, keeps codes of four bytes positive.
  let code = 0;
  for (let i = 0; i < text.length; i++) code = code * 256 + text.charCodeAt(i);
  return code;
}

function textOf(item: Item): string {
  if (item instanceof PdfName) return item.name;
  // A single byte stands for itself, so `<41>` is `A` too.
  if (typeof item !== 'string' || item.length < 2) return typeof item === 'string' ? item : '';
  let text = '';
  // Two bytes make a UTF-16 unit, so `<D83DDE00>` gives both halves of one emoji. An odd last byte
  // is dropped.
  for (let i = 0; i + 1 < item.length; i += 2)
    text += String.fromCharCode(item.charCodeAt(i) * 256 + item.charCodeAt(i + 1));
  return text;
}
