import { pluralCount } from '../../base/plural-count';
import type { App } from '../../shell/app/app';
import { runWithProgress } from '../../shell/ui/notices/run-with-progress';
import { raceAbort } from '../service/access';
import { oddAnswer } from '../service/answers';
import { describeGenerativeError, GenerativeError, isAbortError } from '../service/failures';
import { sendablePieces } from './text-prompts';
import type { TextTarget } from './text-targets';

/**
 * Processes texts one after another and shows the progress. The result is null for a text that the service
 * refuses, which is reported to the user. Returns null if the user cancels. Throws if all texts fail.
 */
export async function runTextJobs<T>(
  app: App,
  label: string,
  targets: readonly Pick<TextTarget, 'text'>[],
  job: (text: string, signal: AbortSignal, index: number) => Promise<T>,
): Promise<(T | null)[] | null> {
  const failures: GenerativeError[] = [];
  const results = await runWithProgress(
    app,
    label,
    async (onProgress, signal) => {
      const done: (T | null)[] = [];
      onProgress(0.05);
      for (const [i, { text }] of targets.entries()) {
        try {
          done.push(await raceAbort(job(text, signal, i), signal));
        } catch (error) {
          if (isAbortError(error)) throw error;
          failures.push(new GenerativeError(describeGenerativeError(error)));
          done.push(null);
        }
        onProgress((i + 1) / targets.length);
      }
      return done;
    },
    { delay: 0 },
  );
  if (!results || !failures.length) return results;
  const [{ message }] = failures;
  if (failures.length === results.length) throw failures[0];
  const stayed = pluralCount(failures.length, 'text stays as it is', 'texts stay as they are');
  app.notify(`${stayed}. ${message}`, { error: true });
  return results;
}

/** Processes a text in pieces, since services limit the length. Keeps the white space around each piece. */
export async function pieceByPiece(text: string, ask: (piece: string) => Promise<string>): Promise<string> {
  const answers: string[] = [];
  for (const piece of sendablePieces(text)) {
    const words = piece.trim();
    const at = piece.indexOf(words);
    const answer = words && (await ask(words)).trim();
    if (answer.length > 10 * words.length + 1000) throw oddAnswer();
    answers.push(piece.slice(0, at), answer || words, piece.slice(at + words.length));
  }
  return answers.join('');
}
