import { remembering } from './liang';

/**
 * Hyphenates English by rules of thumb until the patterns are loaded: breaks between vowel groups, and keeps
 * common prefixes and suffixes whole.
 */
export const englishHeuristicBreaks = remembering(word => {
  const groups = soundedGroups(word);
  const breaks = new Set<number>();
  for (let i = 1; i < groups.length; i++) {
    const consonants = word.slice(groups[i - 1].end, groups[i].start);
    if (consonants) breaks.add(groups[i - 1].end + lettersThatStay(consonants));
  }

  const prefix = PREFIXES.find(p => word.startsWith(p));
  if (prefix) {
    const { length } = prefix;
    const stands = length >= 4 || !isVowel(word, length);
    if (word.length - length >= 3 && stands && groups.some(g => g.start >= length)) {
      for (const b of breaks) if (b < length) breaks.delete(b);
      breaks.add(length);
    }
  }
  const suffix = SUFFIXES.find(s => word.endsWith(s));
  const stem = word.length - (suffix?.length ?? 0);
  if (suffix && stem >= 2) {
    breaks.delete(stem - 1);
    breaks.delete(stem + 1);
    breaks.add(stem);
  }
  if (/[^aeiouy]le$/.test(word) && groups.length >= 2 && breaks.delete(word.length - 2)) {
    breaks.add(word.length - 3);
  }
  return [...breaks].filter(b => b > 0 && b < word.length).sort((a, b) => a - b);
});

const VOWELS = 'aeiouàáâãäåæèéêëìíîïòóôõöøœùúûüýÿ';
const DIGRAPHS = list('ch sh th ph wh gh qu gu');
const ONSETS = list(
  'bl br cl cr dr fl fr gl gr pl pr sc sk sl sm sn sp st sw tr tw wr kn ch sh th ph wh qu scr spl spr str squ thr shr sch chr',
);
const PREFIXES = 'counter inter under trans super over anti semi multi non dis mis pre out sub un re'.split(
  ' ',
);
const SUFFIXES = 'tions sions tion sion ments ment ness less ship able ible ful ings ing'.split(' ');

function list(words: string): Set<string> {
  return new Set(words.split(' '));
}

function isVowel(word: string, i: number): boolean {
  const c = word[i];
  if (c === 'y') return i > 0 && !VOWELS.includes(word[i - 1]);
  return c !== undefined && VOWELS.includes(c) && !(c === 'u' && word[i - 1] === 'q');
}

/** Returns the groups of vowels, without a silent one at the end. */
function soundedGroups(word: string): { start: number; end: number }[] {
  const groups: { start: number; end: number }[] = [];
  for (let i = 0; i < word.length; i++) {
    if (!isVowel(word, i)) continue;
    const last = groups[groups.length - 1];
    if (last?.end === i) last.end++;
    else groups.push({ start: i, end: i + 1 });
  }
  if (groups.length < 2) return groups;
  const tail = word.slice(groups[groups.length - 1].start);
  const silent =
    (tail === 'e' && !/[^aeiou]le$/.test(word)) ||
    (tail === 'es' && !/(s|x|z|c|ch|sh|g)es$/.test(word)) ||
    (tail === 'ed' && !/[td]ed$/.test(word));
  return silent ? groups.slice(0, -1) : groups;
}

/** Returns how many consonants between two vowels belong to the first syllable. */
function lettersThatStay(consonants: string): number {
  const { length } = consonants;
  if (length === 1) return consonants === 'x' ? 1 : 0;
  if (length === 2) return consonants === 'ck' ? 2 : DIGRAPHS.has(consonants) ? 0 : 1;
  const digraph = DIGRAPHS.has(consonants.slice(0, 2));
  for (const onset of length >= 4 ? [3, 2] : [2]) {
    if (!ONSETS.has(consonants.slice(-onset))) continue;
    return digraph && length - onset > 1 ? 2 : length - onset;
  }
  return digraph && length === 3 ? 2 : length - 1;
}
