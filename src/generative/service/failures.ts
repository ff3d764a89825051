import { isCanceled } from '../../base/long-work';
import { shortened } from '../../base/shortened';
import { UserError } from '../../base/user-error';

/** Why the service is unavailable, in order of priority. */
export type AvailabilityReason = 'offline' | 'unavailable' | 'signedOut';

/** An error of the service, or the reason why it is unavailable. */
export class GenerativeError extends UserError {
  override name = 'GenerativeError';
  readonly reason: AvailabilityReason | 'error';

  constructor(message: string, reason: AvailabilityReason | 'error' = 'error') {
    super(message);
    this.reason = reason;
  }
}

/** Creates the error that canceled work throws. Check for it with `isAbortError`. */
export function makeAbortError(): Error {
  return Object.assign(new Error('Cancelled.'), { name: 'AbortError' });
}

export const isAbortError = isCanceled;

interface ServiceFailure {
  name?: string;
  message?: unknown;
  code?: unknown;
  error?: { code?: unknown; message?: unknown } | string;
}

const SENTENCES: Record<string, string> = {
  moderation_flagged: 'The request was declined by the content filter. Try a different description.',
  insufficient_funds: 'Your Cirrane AI balance is too low for this request.',
  network_error: 'Cirrane AI could not be reached. Check your connection and try again.',
  unauthorized: 'Your Cirrane session expired. Sign in again and retry.',
};
SENTENCES.request_timeout = SENTENCES.network_error;
SENTENCES.token_auth_failed = SENTENCES.unauthorized;

/** Describes a failure of any form in one sentence for the user. */
export function describeGenerativeError(
  failure: unknown,
  fallback = 'The request did not go through. Try again.',
): string {
  if (!failure) return fallback;
  if (typeof failure === 'string') return sentenceOf(failure) || fallback;
  if (failure instanceof GenerativeError) return failure.message;
  const { name, message, code, error } = failure as ServiceFailure;
  const nested = typeof error === 'object' ? error : null;
  const own = textOf(message);
  const known = String(code ?? nested?.code ?? '');
  const isRefusal = known === 'moderation_flagged' || /moderat|content policy|safety/i.test(own);
  if (isRefusal || known === 'insufficient_funds') {
    // The service's own message is more specific. A single word doesn't count as one.
    const said = [nested?.message, own].map(sentenceOf).find(text => /\s/.test(text));
    return said ?? SENTENCES[isRefusal ? 'moderation_flagged' : known];
  }
  if (Object.hasOwn(SENTENCES, known)) return SENTENCES[known];
  // Browsers report failed requests in this form.
  if (name === 'TypeError' && /fetch|network|load failed/i.test(own)) return SENTENCES.network_error;
  return [nested?.message, own, error].map(sentenceOf).find(Boolean) || fallback;
}

const LONGEST_SENTENCE = 300;

/** Returns a message only if it is readable: not an HTML page, and shortened if it is too long. */
function sentenceOf(value: unknown): string {
  const text = textOf(value).trim();
  if (/^<(!doctype|html|\?xml)\b/i.test(text)) return '';
  return shortened(text, LONGEST_SENTENCE);
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');
