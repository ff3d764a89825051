import type { DesignedWord } from './look-rules';
import type { SharedWords } from './shared-words';
import type { WrittenWord } from './written-words';

/** Words of a text, and those of its design that they stand for. */
type Part = readonly [readonly DesignedWord[], readonly WrittenWord[]];

/** Parts what has a label, as Berth: Hoorn, not for sale, into this, its value and what is added, which looks like the label. */
export function partsOfLabelled(
  design: readonly DesignedWord[],
  words: readonly WrittenWord[],
  shared: SharedWords,
  plain: number,
): Part[] {
  const value = wordsOfLabel(design, words, shared);
  const end = endOfValue(design, words, plain);
  const isOneWord = value > 0 && value === words.length - 1;
  const parts: Part[] = [
    [design.slice(0, value), words.slice(0, value)],
    [design.slice(value, isOneWord ? value + 1 : undefined), words.slice(value, end)],
    [design.slice(0, 1), words.slice(end)],
  ];
  return parts.filter(([, part]) => part.length);
}

/**
 * How many words two lines begin with that are a label, behind which the design has another look: what most texts say there, or what
 * ends with a colon. What follows them stands for what follows them there, whatever it is.
 */
function wordsOfLabel(
  design: readonly DesignedWord[],
  words: readonly WrittenWord[],
  shared: SharedWords,
): number {
  let label = 0;
  let isFrame = true;
  for (let i = 1; i < Math.min(design.length, words.length); i++) {
    const [before, word] = [design[i - 1], words[i - 1]];
    isFrame &&= before.type === 'sign' || shared.isFrame(before);
    // Its last word may be another one: Come to my party, to her party.
    const isLast = i > 1 && before.type === 'word' && word.type === 'word';
    const isLabel = before.text === word.text ? isFrame || /^[:：]$/.test(word.text) : isFrame && isLast;
    if (isLabel && before.lastLook !== design[i].look) label = i;
    if (before.text !== word.text) break;
  }
  return label;
}

/**
 * Where something is added to what stands behind a label, as in Berth: Hoorn, not for sale, and in a design that sets all behind it off,
 * without commas and brackets; else the end. What goes on as it began is a list: Contains: milk, soy.
 */
function endOfValue(design: readonly DesignedWord[], words: readonly WrittenWord[], plain: number): number {
  const start = design.findIndex(({ look }) => look !== plain);
  const isAlike = design.every(({ text, look }, i) =>
    i < start ? text === words[i]?.text : look === design[start]?.look && !/^[,、，([（]$/.test(text),
  );
  if (start <= 0 || !isAlike) return words.length;
  const isAdded = ({ text, kind }: WrittenWord, next: WrittenWord | undefined): boolean =>
    /^[([（]$/.test(text) ||
    (kind === 'comma' && /^(small|letters)$/.test(next?.kind ?? '') && next?.kind !== words[start].kind);
  const end = words.findIndex((word, i) => i > start && isAdded(word, words[i + 1]));
  return end < 0 ? words.length : end;
}
