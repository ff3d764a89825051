import { setTimeout as pause } from 'node:timers/promises';
import { bytesToDataUrl, dataUrlToBytes, sniffMime } from '../../src/base/image-bytes';
import { isRecord } from '../../src/base/is-record';
import { messageText } from '../../src/base/message-text';
import { HostError } from '../host-error';
import { pngOfSize, readPng, transparentWhereWhite } from './png-pictures';
import type { ServiceSettings } from './service-settings';

const SIZES = ['1024x1024', '1536x1024', '1024x1536'];

/** The largest answers that are read, in bytes. */
const LONGEST_TEXT = 2 ** 21;
const LARGEST_PICTURE = 2 ** 26;

const ODD_ANSWER = new HostError(502, 'odd_answer', 'The answer came back in an unexpected form. Try again.');

const BROKEN_OFF = new HostError(502, 'broken_off', 'The answer broke off before its end.');

const TOO_SLOW = new HostError(504, 'too_slow', 'The service took too long to answer. Try again.');

const AWAY = new HostError(502, 'service_away', 'The service for texts and pictures could not be reached.');

/** How many times a request is sent when the service keeps asking to retry later. */
const MOST_TRIES = 5;

/** A picture to extend and a mask that is white where new content goes, both as PNG files. */
export interface PictureToExtend {
  picture: Uint8Array;
  mask: Uint8Array;
}

/**
 * Client of the configured generative service. It contacts no other address, whatever an answer says. The key
 * never leaves the host; answers are passed on as text or `data:` addresses and never run.
 */
export class GenerativeService {
  private readonly settings: ServiceSettings;
  /** Whether to request pictures as base64 data. Some services need the parameter, others reject it. */
  private asksForData = true;

  constructor(settings: ServiceSettings) {
    this.settings = settings;
  }

  /** Returns the answer to a prompt, optionally about an image given as a `data:` address. */
  async chat(prompt: string, image: string | undefined, signal: AbortSignal): Promise<string> {
    const content = image
      ? [
          { type: 'text', text: prompt },
          { type: 'image_url', image_url: { url: image } },
        ]
      : prompt;
    const body = { model: this.settings.model, messages: [{ role: 'user', content }] };
    const answer = await this.ask('chat/completions', JSON.stringify(body), LONGEST_TEXT, signal);
    const [choice] = listOf(answer.choices);
    if (!isRecord(choice) || !isRecord(choice.message)) throw ODD_ANSWER;
    const { message, finish_reason: reason } = choice;
    if (message.refusal && typeof message.refusal === 'string') throw declined(message.refusal);
    if (reason === 'content_filter') throw declined('');
    if (reason === 'length') throw BROKEN_OFF;
    return messageText(message.content) ?? '';
  }

  /** Generates a picture and returns it as a `data:` address, in the supported size nearest to `ratio`. */
  async picture(prompt: string, ratio: number, signal: AbortSignal): Promise<string> {
    const body = { model: this.imageModel(), prompt, n: 1, size: this.nearestSize(ratio) };
    return this.pictureFrom('images/generations', extra => JSON.stringify({ ...body, ...extra }), signal);
  }

  /**
   * Extends a picture. Sends it in a size that the service supports, and returns the result in that size; the
   * caller scales it back.
   */
  async extended(prompt: string, given: PictureToExtend, signal: AbortSignal): Promise<string> {
    const picture = readPng(given.picture);
    const mask = readPng(given.mask);
    if (!picture || !mask) throw new HostError(400, 'no_picture', 'The picture could not be read.');
    const size = this.nearestSize(picture.width / picture.height);
    const [width, height] = size.split('x').map(Number);
    const files = {
      image: await pngOfSize(picture, width, height),
      mask: await pngOfSize(transparentWhereWhite(mask), width, height),
    };
    const fields = { model: this.imageModel(), prompt, n: '1', size };
    const form = (extra: Record<string, string>) => {
      const data = new FormData();
      for (const [name, value] of Object.entries({ ...fields, ...extra })) data.set(name, value);
      for (const [name, file] of Object.entries(files))
        data.set(name, new Blob([file], { type: 'image/png' }), `${name}.png`);
      return data;
    };
    return this.pictureFrom('images/edits', form, signal);
  }

  private imageModel(): string {
    const { imageModel } = this.settings;
    if (imageModel) return imageModel;
    throw new HostError(
      501,
      'no_pictures',
      'No model for pictures is set up. TESSARY_AI_IMAGE_MODEL names one.',
    );
  }

  private nearestSize(ratio: number): string {
    const { sizes = SIZES } = this.settings;
    const distance = (size: string) => {
      const [width, height] = size.split('x').map(Number);
      return Math.abs(Math.log(width / height / ratio));
    };
    return sizes.reduce((best, size) => (distance(size) < distance(best) ? size : best));
  }

  private async pictureFrom(
    operation: string,
    body: (extra: Record<string, string>) => string | FormData,
    signal: AbortSignal,
  ): Promise<string> {
    const ask = (forData: boolean) =>
      this.ask(operation, body(forData ? { response_format: 'b64_json' } : {}), LARGEST_PICTURE, signal);
    // Parallel requests may all be refused, so each compares with the value it started with.
    const forData = this.asksForData;
    const answer = await ask(forData).catch(error => {
      if (!forData || !/response_format/.test((error as Error).message)) throw error;
      this.asksForData = false;
      return ask(false);
    });
    const [item] = listOf(answer.data);
    if (!isRecord(item)) throw ODD_ANSWER;
    const bytes =
      typeof item.b64_json === 'string'
        ? Buffer.from(item.b64_json, 'base64')
        : await this.pictureAt(String(item.url ?? ''), signal);
    const mime = sniffMime(bytes);
    if (!mime) throw new HostError(502, 'no_picture', 'The answer was not a picture.');
    return bytesToDataUrl(bytes, mime);
  }

  /**
   * Returns the bytes of a picture that an answer links to. Only downloads from the service itself, without
   * the key.
   */
  private async pictureAt(url: string, signal: AbortSignal): Promise<Uint8Array> {
    if (/^data:/i.test(url)) return dataUrlToBytes(url)?.bytes ?? new Uint8Array();
    const { address } = this.settings;
    if (!URL.canParse(url, address) || new URL(url, address).origin !== new URL(address).origin)
      throw new HostError(502, 'elsewhere', 'The picture lies at an address that is not the service’s own.');
    return this.inTime(signal, async signal => {
      const response = await fetch(new URL(url, address), { redirect: 'error', signal });
      if (!response.ok)
        throw new HostError(502, 'no_picture', 'The generated picture could not be downloaded.');
      return read(response, LARGEST_PICTURE);
    });
  }

  /** Sends a request, and repeats it when the service names a time to retry after. */
  private async ask(
    operation: string,
    body: string | FormData,
    limit: number,
    signal: AbortSignal,
  ): Promise<Record<string, unknown>> {
    const { address, key } = this.settings;
    const headers: Record<string, string> = key ? { Authorization: `Bearer ${key}` } : {};
    if (typeof body === 'string') headers['Content-Type'] = 'application/json';
    const url = new URL(address);
    url.pathname = `${url.pathname.replace(/\/+$/, '')}/${operation}`;
    return this.inTime(signal, async (signal, end) => {
      for (let tries = 1; ; tries++) {
        const response = await fetch(url, { method: 'POST', headers, body, redirect: 'error', signal });
        const answer = parsed(new TextDecoder().decode(await read(response, limit)));
        if (response.ok && answer && !answer.error) return answer;
        if (response.ok && !answer) throw ODD_ANSWER;
        const refusal = this.refusal(response.status, answer);
        const wait = refusal.code === 'too_many' ? retryAfter(response) : null;
        if (wait === null || tries === MOST_TRIES || Date.now() + wait >= end) throw refusal;
        await pause(wait, undefined, { signal });
      }
    });
  }

  /**
   * Runs a request, which aborts with `signal` or at the timeout. `AbortSignal.any` doesn't work here: Node
   * may garbage-collect the joined signals, and a silent service would be awaited forever.
   */
  private async inTime<T>(
    signal: AbortSignal,
    run: (signal: AbortSignal, end: number) => Promise<T>,
  ): Promise<T> {
    const patience = 1000 * (this.settings.seconds ?? 300);
    const ending = new AbortController();
    const timer = setTimeout(() => ending.abort(TOO_SLOW), patience);
    const leave = () => ending.abort(signal.reason);
    signal.addEventListener('abort', leave);
    if (signal.aborted) leave();
    try {
      return await run(ending.signal, Date.now() + patience);
    } catch (error) {
      if (error instanceof HostError) throw error;
      throw ending.signal.reason === TOO_SLOW ? TOO_SLOW : AWAY;
    } finally {
      clearTimeout(timer);
      signal.removeEventListener('abort', leave);
    }
  }

  /** Turns a refused request into an error, with the service's own message if it has one. */
  private refusal(status: number, answer: Record<string, unknown> | null): HostError {
    const error = isRecord(answer?.error) ? answer.error : {};
    const code = `${error.code} ${error.type}`;
    const { key } = this.settings;
    const words = [error.message, answer?.error, answer?.message, answer?.detail];
    const given = words.find(each => typeof each === 'string') ?? '';
    const said = String(key ? given.replaceAll(key, '…') : given).slice(0, 300);
    if (/moderation|content_policy|content_filter|safety/.test(code)) return declined(said);
    if (status === 401 || status === 403)
      return new HostError(502, 'key_refused', 'The service refused the key that was set up for it.');
    if (status === 402 || /insufficient|quota/.test(code))
      return new HostError(502, 'insufficient_funds', said || 'There is no money left at the service.');
    if (status === 429 || status === 503) {
      const busy = 'The service has too much to do. Wait a moment and try again.';
      return new HostError(502, 'too_many', said || busy);
    }
    return new HostError(502, 'refused', said || `The service refused the request (${status}).`);
  }
}

/** Returns the milliseconds to wait before a retry, or null if the service doesn't say. */
function retryAfter({ headers }: Response): number | null {
  const given = headers.get('Retry-After');
  if (!given) return null;
  const wait = /^\d+$/.test(given.trim()) ? 1000 * Number(given) : Date.parse(given) - Date.now();
  return Number.isNaN(wait) ? null : Math.max(0, wait);
}

function declined(message: string): HostError {
  const reason = message ? `: “${message}”` : '.';
  return new HostError(502, 'moderation_flagged', `The service declined the request${reason}`);
}

async function read(response: Response, limit: number): Promise<Uint8Array> {
  const parts: Uint8Array[] = [];
  let size = 0;
  for await (const part of response.body ?? []) {
    size += part.length;
    if (size > limit) throw new HostError(502, 'too_large', 'The answer was too long.');
    parts.push(part);
  }
  return Buffer.concat(parts);
}

function parsed(text: string): Record<string, unknown> | null {
  try {
    const value: unknown = JSON.parse(text);
    // Some services wrap errors in an array.
    const record = Array.isArray(value) ? value[0] : value;
    return isRecord(record) ? record : null;
  } catch {
    return null;
  }
}

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
