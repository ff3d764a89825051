/*
 * Sends each selected text to the chat service, shows the differences in a dialog and writes the
 * corrected texts only once the user agrees. `runTextJobs` goes through the texts and
 * `pieceByPiece` splits long ones, so the corrections of several requests gather in one
 * `Proofread`. Results keep the order of the targets, which is how each is matched to its text
 * again. The corrected text is what gets applied; the listed corrections only explain it.
 */
import { isRecord } from '../../base/is-record';
import { UserError } from '../../base/user-error';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { askChat, requireGenerative } from '../service/access';
import { cleanAnswer, parseJsonAnswer } from '../service/answers';
import { correctText, replaceTextRanges } from './replace-text-ranges';
import { pieceByPiece, runTextJobs } from './text-jobs';
import { buildProofreadPrompt } from './text-prompts';
import { writtenTargets } from './text-targets';
import { wordDiff } from './word-diff';
import './text-tools.css';

interface Correction {
  from: string;
  to: string;
  why: string;
}

interface Proofread {
  text: string;
  changes: Correction[];
}

/**
 * Limits only the list shown for each text; further changes still appear in the differences and
 * are applied.
 */
const MOST_REASONS = 12;

/** Corrects texts after the user has reviewed the changes. Returns whether they were applied. */
export async function proofreadText(app: App): Promise<boolean> {
  const targets = writtenTargets(app);
  if (!targets.length) throw new UserError('Select type to proofread.');
  const provider = await requireGenerative(app);
  if (!provider) return false;
  const results = await runTextJobs(
    app,
    'Proofreading',
    targets,
    async (original, signal): Promise<Proofread> => {
      const changes: Correction[] = [];
      const text = await pieceByPiece(original, async piece => {
        // A long text takes several requests, so this keeps the next one from being sent after the
        // user cancels.
        signal.throwIfAborted();
        const answer = parseJsonAnswer(
          await askChat(provider, buildProofreadPrompt(piece), { signal }),
          'object',
        );
        changes.push(...corrections(answer.changes));
        return cleanAnswer(answer.text, { keepQuotes: true });
      });
      return { text, changes };
    },
  );
  if (!results) return false;
  // Compares the texts and ignores the list of changes, so an answer that lists corrections but
  // returns the same text is dropped. Null results, from texts that failed, are dropped too.
  const changed = results.flatMap((result, i) =>
    !result || result.text === targets[i].text ? [] : [{ target: targets[i], ...result }],
  );
  if (!changed.length) {
    // A null result means that a text was not checked, and `runTextJobs` has already reported it.
    if (results.every(Boolean)) app.notify('No corrections needed.');
    return false;
  }
  const heading =
    changed.length === 1
      ? 'Suggested corrections:'
      : `Suggested corrections in ${changed.length} text objects:`;
  const agreed = await app.dialogs.open({
    title: 'Proofread',
    body: buildElement(
      'div.generative-dialog',
      buildElement('p', heading),
      changed.map(({ target, text, changes }) => [differences(target.text, text), reasons(changes)]),
    ),
    buttons: [{ label: 'Cancel' }, { label: 'Apply Corrections', primary: true, value: true }],
  });
  if (!agreed) return false;
  const corrected = changed.map(({ text }) => text);
  // `correctText` patches only the words that differ, so the rest keeps its formatting.
  const count = await replaceTextRanges(
    app,
    changed.map(({ target }) => target),
    corrected,
    'Proofread',
    correctText,
  );
  // Can be 0 even after the user agreed, if every text was edited while the dialog was open.
  return count > 0;
}

/**
 * The answer may have any shape: a value that is no array gives no corrections, parts that are no
 * strings become empty, and entries with neither `from` nor `to` are left out.
 */
function corrections(value: unknown): Correction[] {
  const text = (part: unknown) => (typeof part === 'string' ? part : '');
  return (Array.isArray(value) ? value : []).filter(isRecord).flatMap(({ from, to, why }) => {
    const correction = { from: text(from), to: text(to), why: text(why).slice(0, 60) };
    return correction.from || correction.to ? correction : [];
  });
}

const DIFF_TAGS = { same: 'span', del: 'del', ins: 'ins' } as const;

function differences(old: string, next: string): HTMLElement {
  return buildElement(
    'p.proofread-text',
    wordDiff(old, next).map(({ type, text }) => buildElement(DIFF_TAGS[type], {}, text)),
  );
}

function reasons(changes: readonly Correction[]): HTMLElement | null {
  if (!changes.length) return null;
  return buildElement(
    'ul.proofread-reasons',
    changes
      .slice(0, MOST_REASONS)
      .map(({ from, to, why }) => buildElement('li', `${from} → ${to}${why ? ` (${why})` : ''}`)),
  );
}
