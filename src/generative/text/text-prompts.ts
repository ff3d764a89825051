/*
 * Builds the prompts for writing, rewriting, proofreading, translating and fitting text, and holds
 * the options that dialogs offer for them. It also guards the length of a request:
 * `refuseLongText` rejects a text that must go out whole, while `sendablePieces` cuts one that may
 * be sent in parts. The prompt builders don't check lengths themselves. Each prompt also fixes the
 * form of the reply, which the code that reads the answer depends on.
 */
import { UserError } from '../../base/user-error';
import { cleanPrompt } from '../service/prompt-text';

/**
 * The `id` is the value that code compares and stores, as with the tone preference; the `label` is
 * for display.
 */
interface TextOption {
  id: string;
  label: string;
}

/** The kinds of text to generate. `ask` is used in the prompt. */
export const WRITING_KINDS: readonly (TextOption & { ask: string })[] = [
  { id: 'headline', label: 'Headline', ask: 'a headline of at most 8 words' },
  { id: 'tagline', label: 'Tagline', ask: 'a short tagline of at most 12 words' },
  { id: 'paragraph', label: 'Paragraph', ask: 'one paragraph of 40 to 70 words' },
  {
    id: 'list',
    label: 'List',
    ask: 'a list of 3 to 6 short items, one per line, without bullets or numbers',
  },
  { id: 'cta', label: 'Call to action', ask: 'a short call to action of at most 6 words' },
];

export const WRITING_TONES: readonly TextOption[] = [
  { id: 'friendly', label: 'Friendly' },
  { id: 'professional', label: 'Professional' },
  { id: 'concise', label: 'Concise' },
  { id: 'playful', label: 'Playful' },
  { id: 'persuasive', label: 'Persuasive' },
  { id: 'formal', label: 'Formal' },
];

/**
 * `buildRewritePrompt` looks up `ask` by `id`, and the rewrite dialog starts with "same", so that
 * id must stay.
 */
export const REWRITE_LENGTHS: readonly (TextOption & { ask: string })[] = [
  { id: 'same', label: 'About the same length', ask: 'Keep about the same length.' },
  {
    id: 'shorter',
    label: 'Shorter',
    ask: 'Make it clearly shorter (about half as long) while keeping the key message.',
  },
  {
    id: 'longer',
    label: 'Longer',
    ask: 'Make it longer and richer (about one and a half times as long).',
  },
];

/**
 * Split at commas, so no name may contain one, and each part of the string but the last must end
 * with one.
 */
export const TRANSLATION_LANGUAGES = (
  'Arabic,Chinese (Simplified),Chinese (Traditional),Czech,Danish,Dutch,English,Finnish,French,German,Greek,Hebrew,' +
  'Hindi,Hungarian,Indonesian,Italian,Japanese,Korean,Norwegian,Persian,Polish,Portuguese,Romanian,Russian,Spanish,' +
  'Swedish,Thai,Turkish,Ukrainian,Vietnamese'
).split(',');

/** The maximum length of a text sent in one request, in characters. */
export const LONGEST_TEXT = 6000;

/** Throws if a text is too long to be processed in one request. */
export function refuseLongText(text: string): void {
  // Exactly 6000 characters still pass.
  if (text.length > LONGEST_TEXT)
    throw new UserError(
      `The text has more than ${LONGEST_TEXT.toLocaleString('en')} characters. Select a part of it and try again.`,
    );
}

/** Splits a text into pieces short enough to send, after a paragraph, or else after a sentence or word. */
export function sendablePieces(text: string, most = LONGEST_TEXT): string[] {
  // The pieces joined together give the text again, and none is longer than `most`. An empty text
  // gives no pieces.
  const pieces: string[] = [];
  let rest = text;
  while (rest.length > most) {
    const start = rest.slice(0, most);
    // The greedy patterns find the last line break, sentence end and white space in the stretch.
    // Each result is the length up to and including that break, or 0 if there is none.
    const ends = [/^.*\n/s, /^.*[.!?…。！？]\s+/s, /^.*\s/s].map(end => end.exec(start)?.[0].length ?? 0);
    // Doesn't split a surrogate pair.
    const whole = /[\ud800-\udbff]$/.test(start) ? most - 1 : most;
    // The first kind of break that lies beyond a quarter of the maximum wins, so that pieces don't
    // get tiny. With 6000, a line break at 1000 is passed over for a sentence end at 5200, but one
    // at 2000 is taken even if a sentence ends at 5900. Without a suitable break the cut falls
    // within a word.
    const length = ends.find(end => end > most / 4) ?? whole;
    pieces.push(rest.slice(0, length));
    rest = rest.slice(length);
  }
  // Every cut leaves at least one character, so `rest` is empty only if the text was.
  return rest ? [...pieces, rest] : pieces;
}

/**
 * Leaves out empty and false parts, so that optional instructions leave no blank line in a prompt.
 */
const lines = (...parts: (string | false | undefined)[]): string => parts.filter(Boolean).join('\n');

/** The caller must check the length of the text. */
const textBlock = (text: string): string => `Text:\n"""${text}"""`;

/**
 * `ask` is a phrase like those in `WRITING_KINDS`, and completes the sentence "Write … about".
 */
export function buildTextPrompt(prompt: string, ask: string, tone: string): string {
  return lines(
    `Write ${ask} about: ${cleanPrompt(prompt)}`,
    `Tone: ${tone}.`,
    'Reply with only the text itself: no title, no quotes around it, no explanations, no markdown.',
  );
}

export function buildRewritePrompt(
  text: string,
  { tone, length, instruction }: { tone: string; length: string; instruction: string },
): string {
  // If nothing is left after cleaning, the "Also" line is omitted.
  const also = cleanPrompt(instruction);
  return lines(
    'Rewrite the text below in 3 different ways.',
    `Tone: ${tone}.`,
    REWRITE_LENGTHS.find(({ id }) => id === length)?.ask,
    also && `Also: ${also}`,
    'Keep the same language as the original, keep line breaks where they separate items, and do not add facts that are not in the original.',
    'Reply with only a JSON array of strings.',
    textBlock(text),
  );
}

/**
 * The keys in the requested JSON are those that `proofreadText` reads, so both must change
 * together. The text may be one piece of a longer one, and the listed changes then cover that
 * piece alone.
 */
export function buildProofreadPrompt(text: string): string {
  return lines(
    'Proofread the text below: fix spelling, grammar, punctuation and obvious typos only.',
    'Do not change the wording, tone, capitalization style or line breaks otherwise. Keep names and brand words as they are.',
    'Reply with only a JSON object {"text": "<corrected text>", "changes": [{"from": "<original words>", "to": "<corrected words>", "why": "<a few words>"}]}. Use an empty changes list when nothing needs fixing.',
    textBlock(text),
  );
}

/**
 * `language` goes into the sentence as it is, so it has to be a readable name like those in
 * `TRANSLATION_LANGUAGES`, not a code.
 */
export function buildTranslatePrompt(text: string, language: string): string {
  return lines(
    `Translate the text below into ${language}.`,
    'Keep line breaks exactly where they are, keep names, numbers and brand words, and keep the tone natural for printed design.',
    'Reply with only the translation, no notes, no quotes around it.',
    textBlock(text),
  );
}

/**
 * Both numbers count characters, and comparing them picks the instruction: 200 wanted with 300 now
 * asks to shorten, 400 wanted asks to expand.
 */
export function buildFitPrompt(text: string, length: number, current: number): string {
  return lines(
    `Rewrite the text below so it is about ${length} characters long (it is now ${current}).`,
    length < current
      ? 'Shorten it, keeping the key message and the most important words.'
      : 'Expand it naturally, adding detail in the same voice without inventing specific facts.',
    'Keep the same language and tone, keep paragraph breaks where they make sense.',
    'Reply with only the rewritten text, no notes, no quotes around it.',
    textBlock(text),
  );
}
