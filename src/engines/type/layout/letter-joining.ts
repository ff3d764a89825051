/** Connected scripts, such as Arabic, in which the shape of a letter depends on its neighbors. */

/** An invisible character that joins the letter beside it. */
export const JOINER = '\u200d';

/** Whether a text contains characters of a connected script. */
export function isJoinedScript(text: string): boolean {
  return JOINED_SCRIPTS.test(text);
}

/** Whether two characters always form a single letter: lam and alef. */
export function isOneLetter(before: string, after: string): boolean {
  return before.startsWith('\u0644') && /^[\u0622\u0623\u0625\u0627]/.test(after);
}

/** Whether the letters on both sides of an offset are joined. */
export function joinsAt(text: string, offset: number): boolean {
  if (!(text[offset] >= '\u0600' && text[offset - 1] >= '\u0600')) return false;
  let [before, after] = [offset - 1, offset];
  while (before > 0 && MARK.test(text[before])) before--;
  while (after < text.length - 1 && MARK.test(text[after])) after++;
  return joinsNext(text[before]) && (text[after] === JOINER || isJoining(text[after]));
}

const joinsNext = (c: string) => c === JOINER || (isJoining(c) && !JOINS_ONLY_BEFORE.test(c));
const isJoining = (c: string) => isJoinedScript(c) && !NEVER_JOINS.test(c);

const JOINED_SCRIPTS =
  /[\p{Script_Extensions=Arabic}\p{Script_Extensions=Syriac}\p{Script=Nko}\p{Script=Mandaic}]/u;
const MARK = /\p{M}/u;

/** Punctuation, digits, and the few letters that never join. */
const NEVER_JOINS = /[^\p{L}]|[\u0621\u0674\ufb50-\ufdff\ufe70-\ufefc]/u;

/** Letters that don't join the next one. */
const JOINS_ONLY_BEFORE =
  /[\u0622-\u0625\u0627\u0629\u062f-\u0632\u0648\u0671-\u0673\u0675-\u0677\u0688-\u0699\u06c0\u06c3-\u06cb\u06cd\u06cf\u06d2\u06d3\u06d5\u06ee\u06ef\u0710\u0715-\u0719\u071e\u0728\u072a\u072c\u072f\u074d\u0759-\u075b\u076b\u076c\u0771\u0773\u0774\u0778\u0779\u0840\u0846\u0847\u0849\u0854\u0856-\u0858\u0870-\u0882\u08aa-\u08ac\u08ae\u08b1\u08b2\u08b9]/;
