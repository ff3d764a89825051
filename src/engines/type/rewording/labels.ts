import { commonEnds } from '../../../base/common-ends';
import type { DesignedWord } from './look-rules';
import type { WrittenWord } from './written-words';

/** Of how many texts at least a label is known. */
const FEWEST_TEXTS = 3;

/**
 * How many letters of a text are the label that it shares with its design and with most of the others that take its place: "Please
 * call" is one where all go on with a number, and "Espresso" none on a menu.
 */
export function commonLabel(design: string, text: string, others: readonly string[]): number {
  const texts = [...new Set(others)].filter(each => each && each !== design);
  if (texts.length < FEWEST_TEXTS) return 0;
  const shared = texts.map(each => commonEnds(design, each)[0]).sort((a, b) => b - a);
  return Math.min(shared[Math.floor(texts.length / 2)], commonEnds(design, text)[0]);
}

/**
 * How many words two lines begin with that are a label, behind which the design has another look: those within so many letters, and
 * those up to a colon. What follows them stands for what follows them there, whatever it is.
 */
export function wordsOfLabel(
  design: readonly DesignedWord[],
  words: readonly WrittenWord[],
  letters: number,
): number {
  let label = 0;
  for (let i = 1; i < Math.min(design.length, words.length); i++) {
    const [before, word] = [design[i - 1], words[i - 1]];
    if (before.text !== word.text) break;
    const isWithin = before.start === word.start && word.start + word.text.length <= letters;
    if ((isWithin || /^[:：]$/.test(word.text)) && before.lastLook !== design[i].look) label = i;
  }
  return label;
}
