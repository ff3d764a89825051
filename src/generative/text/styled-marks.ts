import type { TextNode } from '../../core/document/node';
import type { RunOverrides } from '../../core/document/text-types';
import { paragraphRanges } from '../../engines/type/layout/paragraphs';
import { effectiveRuns } from '../../engines/type/layout/styled-ranges';

/** A text with those of its words that look unlike the rest of their paragraph. */
export interface StyledText {
  text: string;
  words: Look[];
}

interface Look {
  start: number;
  end: number;
  overrides: RunOverrides;
}

/** A text in which such words stand between marks like `<1>these</1>`; each number stands for a look. */
export interface MarkedText {
  text: string;
  looks: RunOverrides[];
}

const MARK = /<(\/?)(\d+)>/;

/** Marks the words of a stretch of text, so that whoever puts it differently can say which words they became. */
export function withMarks(node: TextNode, { start, end }: { start: number; end: number }): MarkedText {
  const plain = node.text.slice(start, end);
  const looks: RunOverrides[] = [];
  if (!node.runs || MARK.test(plain)) return { text: plain, looks };
  const marked = (look: Look): string => {
    const text = node.text.slice(look.start, look.end);
    const words = text.trim();
    if (!words || dividesWord(node.text, look.start) || dividesWord(node.text, look.end)) return text;
    const number = looks.push(look.overrides);
    return text.replace(words, () => `<${number}>${words}</${number}>`);
  };
  const paragraphs = paragraphRanges(plain).map(paragraph => {
    const place = { start: start + paragraph.start, end: start + paragraph.end };
    const common = keyOf(commonLook(node, place));
    return looksIn(node, place)
      .map(look => (keyOf(look.overrides) === common ? node.text.slice(look.start, look.end) : marked(look)))
      .join('');
  });
  return { text: paragraphs.join('\n'), looks };
}

/** Takes the marks out of an answer. Where they came back broken, the words of that paragraph look like the rest. */
export function readMarks(answer: string, looks: readonly RunOverrides[]): StyledText {
  if (!looks.length) return { text: answer, words: [] };
  const lines: string[] = [];
  const words: Look[] = [];
  let at = 0;
  for (const line of answer.split('\n')) {
    const read = readLine(line, looks);
    for (const { start, end, overrides } of read.words)
      words.push({ start: at + start, end: at + end, overrides });
    lines.push(read.text);
    at += read.text.length + 1;
  }
  return { text: lines.join('\n'), words };
}

function readLine(line: string, looks: readonly RunOverrides[]): StyledText {
  // Between the texts stand a slash or nothing, and the number.
  const [first, ...parts] = line.split(MARK);
  const words: Look[] = [];
  let text = first;
  let open = '';
  let isBroken = false;
  for (let i = 0; i < parts.length; i += 3) {
    const [slash, number, next] = parts.slice(i, i + 3);
    const overrides = looks[Number(number) - 1];
    if (!overrides || open !== (slash && number)) isBroken = true;
    open = slash ? '' : number;
    if (open && next) words.push({ start: text.length, end: text.length + next.length, overrides });
    text += next;
  }
  return { text, words: isBroken || open ? [] : words };
}

/** What most letters of a stretch look like; nothing without any. */
export function commonLook(node: TextNode, place: { start: number; end: number }): RunOverrides | undefined {
  const letters = new Map<string, number>();
  let most: RunOverrides | undefined;
  let record = 0;
  for (const { start, end, overrides } of looksIn(node, place)) {
    const key = keyOf(overrides);
    const count = (letters.get(key) ?? 0) + node.text.slice(start, end).replace(/\s/g, '').length;
    letters.set(key, count);
    if (count > record) [most, record] = [overrides, count];
  }
  return most;
}

/** The looks of a stretch in their order. An alternate glyph was chosen for one character only, and is none. */
function looksIn(node: TextNode, { start, end }: { start: number; end: number }): Look[] {
  const looks: Look[] = [];
  let at = 0;
  for (const { len, altGlyph: _, ...overrides } of effectiveRuns(node)) {
    const look = { start: Math.max(start, at), end: Math.min(end, at + len), overrides };
    at += len;
    if (look.start >= look.end) continue;
    const last = looks.at(-1);
    if (last && keyOf(last.overrides) === keyOf(overrides)) last.end = look.end;
    else looks.push(look);
  }
  return looks;
}

const keyOf = (overrides: RunOverrides | undefined): string => JSON.stringify(overrides) ?? '';

/** Of a word that is styled in part, such as one with a large initial, nobody can say what becomes of that part. */
function dividesWord(text: string, at: number): boolean {
  const isInWord = (character = '') => /[\p{L}\p{N}]/u.test(character) && !WITHOUT_SPACES.test(character);
  return isInWord(text[at - 1]) && isInWord(text[at]);
}

/** Scripts that set no spaces between words. */
const WITHOUT_SPACES = /[\p{scx=Han}\p{scx=Hira}\p{scx=Kana}\p{scx=Thai}]/u;
