import type { App } from '../../shell/app/app';
import { runWithProgress } from '../../shell/ui/run-with-progress';
import { raceAbort } from '../service/access';
import { oddAnswer } from '../service/answers';
import { describeGenerativeError, GenerativeError, isAbortError } from '../service/failures';
import { sendablePieces } from './text-prompts';
import type { TextTarget } from './text-targets';

/** Works through texts one after the other while people wait, or cancel: then null. Failures are sentences. */
export async function runTextJobs<T>(
  app: App,
  label: string,
  targets: readonly Pick<TextTarget, 'text'>[],
  job: (text: string, signal: AbortSignal, index: number) => Promise<T>,
): Promise<T[] | null> {
  return runWithProgress(
    app,
    label,
    async (onProgress, signal) => {
      const results: T[] = [];
      onProgress(0.05);
      for (const [i, { text }] of targets.entries()) {
        try {
          results.push(await raceAbort(job(text, signal, i), signal));
        } catch (error) {
          if (isAbortError(error)) throw error;
          throw new GenerativeError(describeGenerativeError(error));
        }
        onProgress((i + 1) / targets.length);
      }
      return results;
    },
    { delay: 0 },
  );
}

/**
 * Has a text worked on piece by piece, since services take only so much at once. The space around each piece stays as it
 * is, whatever becomes of the words.
 */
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
