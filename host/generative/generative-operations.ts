/*
 * Checks what a page asks of the generative service before anything is sent there. Each route
 * reads and validates the JSON body first, then ties the call to the client's connection and hands
 * it to one shared `GenerativeService`. Input of the wrong form ends in the same 400 error.
 */
import type { Readable } from 'node:stream';
import { json } from 'node:stream/consumers';
import { dataUrlToBytes, sniffMime } from '../../src/base/image-bytes';
import { isRecord } from '../../src/base/is-record';
import { HostError } from '../host-error';
import type { Call, Routes } from '../routes';
import { limited } from '../user-files';
import { GenerativeService } from './generative-service';
import type { ServiceSettings } from './service-settings';

const LONGEST_PROMPT = 100_000;
const LARGEST_REQUEST = 2 ** 25;

/**
 * Adds the routes that pass requests on to the generative service, with limits on time and size. Returns what
 * pages may know of the service: only whether it runs on this machine.
 */
export function addGenerativeOperations(
  routes: Routes,
  settings: ServiceSettings | undefined,
): { isLocal: boolean } | null {
  // Without settings no route is added, so these paths end as unknown operations.
  if (!settings) return null;
  const service = new GenerativeService(settings);

  routes.answer('POST /host/chat', async call => {
    const { prompt, image } = await question(call);
    // Called only for its check, which throws unless `image` is a `data:` address of a known
    // picture type. The cast below relies on it.
    if (image !== undefined) pictureBytes(image);
    return service.chat(prompt, image as string | undefined, whileAwaited(call));
  });

  routes.answer('POST /host/picture', async call => {
    const { prompt, options } = await question(call);
    const { ratio, input_images: images } = isRecord(options) ? options : {};
    const signal = whileAwaited(call);
    // Without a list of images, a new picture is made. Otherwise the first two entries are the
    // picture and its mask, and `ratio` is ignored. An empty list is refused.
    if (!Array.isArray(images)) return service.picture(prompt, proportion(ratio), signal);
    const [picture, mask] = images.map(pictureBytes);
    if (!picture || !mask) throw notUnderstood();
    return service.extended(prompt, { picture, mask }, signal);
  });

  return { isLocal: /^(localhost|127\..*|\[::1\])$/.test(new URL(settings.address).hostname) };
}

async function question({ request }: Call): Promise<Record<string, unknown> & { prompt: string }> {
  const tooLarge = 'The request is too large for the service.';
  // A `HostError` passes through with its own status; other failures, such as malformed JSON,
  // become a 400.
  const body = await json(limited(request, LARGEST_REQUEST, tooLarge) as unknown as Readable).catch(error => {
    throw error instanceof HostError ? error : notUnderstood();
  });
  if (!isRecord(body) || typeof body.prompt !== 'string' || !body.prompt) throw notUnderstood();
  if (body.prompt.length > LONGEST_PROMPT) throw new HostError(413, 'too_large', tooLarge);
  return { ...body, prompt: body.prompt };
}

/**
 * Returns a signal that aborts when the client disconnects. Turns off the request timeout, since the service
 * may take longer than other requests.
 */
function whileAwaited({ request, response }: Call): AbortSignal {
  // Both routes call this after reading the body, so the timeout is only lifted once the request
  // has arrived.
  request.setTimeout(0);
  const left = new AbortController();
  // `close` also follows a completed answer, when aborting no longer matters.
  response.on('close', () => left.abort());
  return left.signal;
}

function pictureBytes(url: unknown): Uint8Array {
  const bytes = typeof url === 'string' ? dataUrlToBytes(url)?.bytes : null;
  if (!bytes || !sniffMime(bytes)) throw notUnderstood();
  return bytes;
}

/**
 * Width 3 and height 2 give 1.5. A missing side gives NaN and a height of 0 gives Infinity, which
 * both become 1, because `nearestSize` takes a logarithm and needs a positive, finite ratio.
 */
function proportion(ratio: unknown): number {
  const { w, h } = isRecord(ratio) ? ratio : {};
  const value = Number(w) / Number(h);
  return value > 0 && Number.isFinite(value) ? value : 1;
}

const notUnderstood = () => new HostError(400, 'invalid_request', 'The request could not be understood.');
