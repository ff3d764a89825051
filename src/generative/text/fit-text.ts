import { UserError } from '../../base/user-error';
import type { TextNode } from '../../core/document/node';
import { loadTextFonts } from '../../engines/type/fonts/load-text-fonts';
import { layoutText } from '../../engines/type/layout/layout';
import { rewordText } from '../../engines/type/layout/reword-text';
import type { App } from '../../shell/app/app';
import { fitsItsFrame, mostWords, placeholderWords } from '../../type/commands/placeholder-text';
import { askChat, type GenerativeProvider, requireGenerative } from '../service/access';
import { cleanAnswer, isQuotation } from '../service/answers';
import { replaceTextRanges } from './replace-text-ranges';
import { runTextJobs } from './text-jobs';
import { buildFitPrompt, refuseLongText } from './text-prompts';
import { fitTargets, type TextTarget } from './text-targets';

export interface FittedText {
  text: string;
  fits: boolean;
  /** Whether the text already fitted its frame. */
  unchanged: boolean;
}

/** A text fits if it is shorter than the capacity by at most this many characters, or by this share. */
const NEAR = 4;
const NEAR_SHARE = 0.06;
/** The requested length as a share of the capacity, since answers are rarely shorter than requested. */
const SAFE_SHARE = 0.93;
const MOST_TRIES = 3;

/** Rewrites the selected texts until they fill their frames. Returns whether anything has changed. */
export async function fitTextToFrame(app: App): Promise<boolean> {
  const nodes = fitTargets(app);
  if (!app.editor || !nodes.length) throw new UserError('Select area type to fit its text to the frame.');
  for (const { text } of nodes) refuseLongText(text);
  const { doc } = app.editor;
  const provider = await requireGenerative(app);
  if (!provider) return false;
  // Measuring with a fallback font would give a wrong capacity.
  await loadTextFonts(nodes);
  const targets: TextTarget[] = nodes.map(({ id, text }) => ({ doc, id, start: 0, end: text.length, text }));
  const results = await runTextJobs(app, 'Fitting text', targets, (_, signal, i) =>
    fitTextToCapacity(provider, nodes[i], { signal }),
  );
  if (!results) return false;
  if (results.every(result => result?.unchanged)) {
    app.notify('The text already fits its frame.');
    return false;
  }
  const texts = results.map(result => (result?.unchanged ? null : result?.text));
  const count = await replaceTextRanges(app, targets, texts, 'Fit Text');
  if (count && results.some(result => result && !result.fits))
    app.notify('The text was shortened but still overflows. Try again or enlarge the frame.');
  return count > 0;
}

/** Returns a text's length and the approximate number of characters that fit its frame. */
function textCapacity(node: TextNode): { length: number; capacity: number; overflow: boolean } {
  const { length } = node.text;
  if (!fitsItsFrame(node)) return { length, capacity: layoutText(node).visibleEnd, overflow: true };
  const longer = (count: number) => `${node.text} ${placeholderWords(count)}`;
  const holds = (count: number) => fitsItsFrame(withText(node, longer(count)));
  return { length, capacity: holds(1) ? longer(mostWords(holds)).length : length, overflow: false };
}

/** Returns a text that fits its frame, or else the shortest answer. */
async function fitTextToCapacity(
  provider: GenerativeProvider,
  node: TextNode,
  { signal }: { signal?: AbortSignal } = {},
): Promise<FittedText> {
  const { length, capacity, overflow } = textCapacity(node);
  if (!overflow && capacity - length <= Math.max(NEAR, NEAR_SHARE * capacity))
    return { text: node.text, fits: true, unchanged: true };
  let wanted = Math.max(1, Math.round(SAFE_SHARE * capacity));
  let shortest = '';
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    const answer = await askChat(provider, buildFitPrompt(node.text, wanted, length), { signal });
    const text = cleanAnswer(answer, { keepQuotes: isQuotation(node.text) });
    if (!text) continue;
    if (fitsItsFrame(withText(node, text))) return { text, fits: true, unchanged: false };
    if (!shortest || text.length < shortest.length) shortest = text;
    wanted = Math.max(1, Math.round(wanted * Math.min(0.9, wanted / text.length)));
  }
  if (!shortest) throw new UserError('No usable text came back. Try again.');
  return { text: shortest, fits: false, unchanged: false };
}

const withText = (node: TextNode, text: string): TextNode =>
  ({ ...node, ...rewordText(node, text) }) as TextNode;
