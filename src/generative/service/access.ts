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

/** The generative service. Get it anew for each request, since users sign in and out. */
export interface GenerativeProvider {
  /** Generates a picture. `downloadPicture` reads the answer. */
  txt2img(prompt: string, options: PictureRequest, signal?: AbortSignal): Promise<unknown>;
  /** Answers a prompt, optionally about a picture given as a data URL. `answerText` reads the answer. */
  chat(prompt: string, image?: string, signal?: AbortSignal): Promise<unknown>;
}

export type Availability = { ok: true } | { ok: false; reason: AvailabilityReason; message: string };

const REASONS: Record<AvailabilityReason, string> = {
  offline: 'You are offline. Generative features need an internet connection.',
  unavailable:
    'Tessary has no service for texts and pictures here yet. Its README tells whoever runs it how to set one up.',
  signedOut: 'Sign in to Cirrane to use generative features.',
};

/** Returns whether the service is available now. Makes no request, so panels can call it on every render. */
export function generativeAvailability(app: Pick<App, 'cirrane' | 'user'>): Availability {
  const ai = app.cirrane?.ai;
  if (navigator.onLine === false && !ai?.isLocal) return unavailable('offline');
  if (!ai?.chat) return unavailable('unavailable');
  return app.user ? { ok: true } : unavailable('signedOut');
}

function unavailable(reason: AvailabilityReason): Availability {
  return { ok: false, reason, message: REASONS[reason] };
}

/** Whether requests are possible, at least once the user has signed in. */
export function isServiceOffered(app: App): boolean {
  const available = generativeAvailability(app);
  return available.ok || available.reason === 'signedOut';
}

/**
 * Throws if no service is available, before the user has to enter anything. Signed-out users pass, since they
 * are asked to sign in when the service is needed.
 */
export function refuseWithoutService(app: App): void {
  const available = generativeAvailability(app);
  if (!available.ok && available.reason !== 'signedOut')
    throw new GenerativeError(available.message, available.reason);
}

/**
 * Returns the service. Asks the user to sign in if necessary, and returns null if they decline. The caller
 * should then stop without a message.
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

/** Returns the platform's service, or null if it has none. */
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

/** Sends a prompt and returns the raw answer. Throws a `GenerativeError`, or an abort error if canceled. */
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

/** Settles like `work`, but rejects as soon as the signal aborts. The work itself may continue unobserved. */
export function raceAbort<T>(work: Promise<T>, signal?: AbortSignal | null): Promise<T> {
  if (!signal) return work;
  return new Promise((resolve, reject) => {
    const abort = () => reject(makeAbortError());
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
    if (signal.aborted) abort();
    else signal.addEventListener('abort', abort, { once: true });
  });
}
