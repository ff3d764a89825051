import { isRecord } from '../../base/is-record';
import type { App } from '../../shell/app/app';
import type { PictureRequest } from '../../shell/app/cloud-sdk';
import {
  type AvailabilityReason,
  describeGenerativeError,
  GenerativeError,
  isAbortError,
  makeAbortError,
} from './failures';

/** Has pictures made and questions answered. It is asked for anew each time, since people sign in and out. */
export interface GenerativeProvider {
  /** A picture in any of the forms that `downloadPicture` reads. */
  txt2img(prompt: string, options: PictureRequest, signal?: AbortSignal): Promise<unknown>;
  /** An answer that `answerText` reads; to a question about a picture, if one is given as a `data:` address. */
  chat(prompt: string, image?: string, signal?: AbortSignal): Promise<unknown>;
}

export type Availability = { ok: true } | { ok: false; reason: AvailabilityReason; message: string };

const REASONS: Record<AvailabilityReason, string> = {
  offline: 'You are offline. Generative features need an internet connection.',
  unavailable:
    'Tessary has no service for texts and pictures here yet. Its README tells whoever runs it how to set one up.',
  signedOut: 'Sign in to Cirrane to use generative features.',
};

/** Whether texts and pictures can be had now. It asks nobody, so that panels may call it whenever they are drawn. */
export function generativeAvailability(app: Pick<App, 'cirrane' | 'user'>): Availability {
  const ai = app.cirrane?.ai;
  if (navigator.onLine === false && !ai?.isLocal) return unavailable('offline');
  if (!ai?.chat) return unavailable('unavailable');
  return app.user ? { ok: true } : unavailable('signedOut');
}

function unavailable(reason: AvailabilityReason): Availability {
  return { ok: false, reason, message: REASONS[reason] };
}

/**
 * Fails where no service can answer, before people are asked for anything. Who only has to sign in can do so when the
 * service is needed.
 */
export function refuseWithoutService(app: App): void {
  const available = generativeAvailability(app);
  if (!available.ok && available.reason !== 'signedOut')
    throw new GenerativeError(available.message, available.reason);
}

/**
 * The service, after people were asked to sign in where that is missing. Nothing when they decline: whoever asked then
 * stops without a word.
 */
export async function requireGenerative(app: App, { ask = true } = {}): Promise<GenerativeProvider | null> {
  let available = generativeAvailability(app);
  if (!available.ok && available.reason === 'signedOut' && ask && app.onSignIn) {
    const agreed = await app.dialogs.confirm({
      title: 'Sign In to Generate',
      message: 'Generative features use Cirrane AI with your Cirrane account. Sign in to continue.',
      okLabel: 'Sign In',
    });
    if (agreed !== true) return null;
    await app.onSignIn();
    available = generativeAvailability(app);
  }
  if (!available.ok) throw new GenerativeError(available.message, available.reason);
  return generativeProvider(app);
}

/** The platform's service as it is, or nothing without one. */
function generativeProvider({ cirrane }: Pick<App, 'cirrane'>): GenerativeProvider | null {
  const ai = cirrane?.ai;
  if (!ai) return null;
  const until = (signal?: AbortSignal) => (signal && ai.until?.(signal)) ?? ai;
  return {
    txt2img: async (prompt, options, signal) => {
      if (!ai.txt2img) throw new GenerativeError('This service makes no pictures.');
      return until(signal).txt2img!(prompt, options);
    },
    chat: async (prompt, image, signal) => {
      const service = until(signal);
      return image ? service.chat!(prompt, image) : service.chat!(prompt);
    },
  };
}

/** A chat answer in the form in which it comes; fails with a `GenerativeError`, or with that of whoever cancelled. */
export async function askChat(
  provider: GenerativeProvider,
  prompt: string,
  { signal, image }: { signal?: AbortSignal; image?: string } = {},
): Promise<unknown> {
  try {
    const answer = await raceAbort(
      Promise.resolve().then(() => provider.chat(prompt, image, signal)),
      signal,
    );
    if (isRecord(answer) && answer.finish_reason === 'length')
      throw new GenerativeError('The answer broke off before its end.');
    return answer;
  } catch (error) {
    if (isAbortError(error)) throw error;
    throw new GenerativeError(describeGenerativeError(error));
  }
}

/** The same outcome, or an abort error as soon as the signal says so. Work that can't be ended goes on, and nobody hears of it. */
export function raceAbort<T>(work: Promise<T>, signal?: AbortSignal | null): Promise<T> {
  if (!signal) return work;
  return new Promise((resolve, reject) => {
    const abort = () => reject(makeAbortError());
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
    if (signal.aborted) abort();
    else signal.addEventListener('abort', abort, { once: true });
  });
}
