import type { WrittenWord } from './written-words';

/** What stands in front of a number, as in −20 °C. */
const SIGN = /^[-−–+±]$/;

/** The joint within a surname. */
const SURNAME = 'surname';

/** Signs within dates, codes and names. */
const INNER = /^[-–.,:/’'×@&+−‐·*]$/;

/** Numbers as in Act II. */
const ROMAN = /^(?=[IVX])X{0,3}(?:I[VX]|V?I{0,3})$/;

/** As in 1. Stock, which is a word like First floor. */
const ORDINAL = /^\p{N}+\.$/u;

/** What a surname begins with, and what is an article where no other stands in front of it. */
const PARTICLE = /^(?:v[oa]n|de[rnsl]?|di|da|dos?|la|le|el|bin|ibn|af|av)$/i;
const ARTICLE = /^(?:de[rnsl]|la|le|el)$/;

/**
 * Puts words together that are written in one go, as 12.06.2027, Jean-Luc and AB-25 are, unless the design parts such ones; and
 * surnames, as van der Lee.
 */
export function wholeWords(
  text: string,
  words: readonly WrittenWord[],
  parted: ReadonlySet<string>,
): WrittenWord[] {
  const isBound = (i: number) => isWrittenOn(words, i) && !parted.has(jointOf(words[i - 1], words[i]));
  /** The next part of the word that ends with this one, or this one. */
  const nextPart = (i: number): number => {
    const [last, next, behind] = [words[i], words[i + 1], words[i + 2]];
    if (last.type === 'sign' || !isBound(i + 1) || next.kind === 'charge') return i;
    // Words that follow each other without a space are several.
    if (next.type !== 'sign') return last.type === 'word' && next.type === 'word' ? i : i + 1;
    if (next.text === '.' && last.type === 'number' && behind?.type === 'word' && !behind.isJoined)
      return i + 1;
    if (isElision(last, next)) return i + 1;
    return INNER.test(next.text) && isBound(i + 2) && behind.type !== 'sign' ? i + 2 : i;
  };
  const whole: WrittenWord[] = [];
  for (let i = 0; i < words.length; i++) {
    const isSigned =
      SIGN.test(words[i].text) && !words[i].isJoined && isBound(i + 1) && words[i + 1].type === 'number';
    const first = isSigned ? { ...words[i + 1], start: words[i].start, isJoined: false } : words[i];
    const name = parted.has(SURNAME) ? i : endOfSurname(words, i);
    let end = isSigned ? i + 1 : name;
    for (let next = nextPart(end); next > end; next = nextPart(end)) end = next;
    if (end > i) whole.push(joined(text, first, words[end], name > i));
    else whole.push(i && endOfSurname(words, i) > i ? { ...first, kind: 'particle' } : first);
    i = end;
  }
  return whole.map((word, i) => {
    if (ORDINAL.test(word.text)) return { ...word, type: 'word', kind: 'capital' };
    if (ROMAN.test(word.text) && whole[i - 1]?.kind.startsWith('capital'))
      return { ...word, type: 'number', kind: 'number' };
    // A single capital is a code, but for the article in A room.
    return word.kind === 'letter' && whole[i + 1]?.kind !== 'small' ? { ...word, kind: 'capitals' } : word;
  });
}

/** Where a design has the looks change within what is written in one go, as between euros and cents. */
export function partedJoints(
  words: readonly WrittenWord[],
  isParted: (before: WrittenWord, after: WrittenWord) => boolean,
): string[] {
  return words.flatMap((word, i) => {
    // A sign in front of a space ends what is set off: *£795*, a week.
    if (!i || !isParted(words[i - 1], word) || (word.type === 'sign' && !words[i + 1]?.isJoined)) return [];
    if (isWrittenOn(words, i)) return jointOf(words[i - 1], word);
    const isWithin = PARTICLE.test(words[i - 1].text) && endOfSurname(words, i - 1) >= i;
    return isWithin ? SURNAME : [];
  });
}

/** Two parts of a word by their types, in any order, and signs as they stand, but for plus and minus. */
const jointOf = (...parts: readonly WrittenWord[]): string =>
  parts
    .map(({ type, text }) => (type !== 'sign' ? type : SIGN.test(text) ? '±' : text))
    .sort()
    .join(' ');

/** Whether a word belongs to what is in front of it, be it without a space or as in 4 × 100 m and 15 h 30. */
const isWrittenOn = (words: readonly WrittenWord[], i: number): boolean =>
  !!words[i]?.isJoined || isWithinNumber(words, i) || isWithinNumber(words, i - 1);

const isWithinNumber = (words: readonly WrittenWord[], i: number): boolean =>
  words[i - 1]?.type === 'number' &&
  words[i + 1]?.type === 'number' &&
  (words[i].text === '×' || (words[i].text === 'h' && /^\p{N}{2}$/u.test(words[i + 1].text)));

/** As in d’Anne. */
const isElision = (before: WrittenWord, { text }: WrittenWord): boolean =>
  /^['’]$/.test(text) && /^(\p{Ll}|qu)$/u.test(before.text);

/** Where a surname ends that begins with a particle; the same place where none does. */
function endOfSurname(words: readonly WrittenWord[], start: number): number {
  if (ARTICLE.test(words[start].text) && !PARTICLE.test(words[start - 1]?.text ?? '')) return start;
  let end = start;
  while (words[end] && PARTICLE.test(words[end].text) && !words[end + 1]?.isJoined) end++;
  return end > start && words[end]?.kind === 'capital' ? end : start;
}

function joined(text: string, first: WrittenWord, last: WrittenWord, isName: boolean): WrittenWord {
  const own = text.slice(first.start, last.start + last.text.length);
  const hasDigits = /\p{N}/u.test(own);
  const kind = () => {
    if (isName) return 'capital';
    if (hasDigits && /\p{L}/u.test(own)) return 'code';
    return first.kind === 'letter' && last.kind === 'letter' ? 'capitals' : first.kind;
  };
  return {
    ...first,
    text: own,
    type: hasDigits ? 'number' : 'word',
    kind: kind(),
    isAllergen: first.isAllergen || last.isAllergen,
  };
}
