import { randomBytes, timingSafeEqual } from 'node:crypto';
import { readFile, writeFile } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';

const FOUR_HUNDRED_DAYS = 34_560_000;

const WHERE_TO_GO = `<!doctype html>
<meta charset="utf-8" />
<meta name="viewport" content="width=device-width" />
<title>Tessary</title>
<body style="font: 16px/1.5 system-ui; max-width: 34em; margin: 15vh auto; padding: 0 1em">
<h1>Tessary is running</h1>
<p>This browser doesn't know it yet. Open the address with a key that Tessary printed last where it was started;
from then on this address does, too.</p>
`;

/**
 * Tells the user's browsers from whoever else reaches the address, which every account of this machine does. An
 * address with a key makes one browser known for good, also to later runs; each key works once, since addresses
 * are seen by others when programs hand them on.
 */
export class KnownBrowsers {
  private readonly secret: string;
  private readonly origin: string;
  private readonly cookie: string;
  private key = newSecret();

  constructor(secret: string, origin: string) {
    this.secret = secret;
    this.origin = origin;
    // Browsers send a machine's cookies to all its ports.
    this.cookie = `tessary-${new URL(origin).port || 80}`;
  }

  /** What opens the program in a browser that it doesn't know yet. */
  get address(): string {
    return `${this.origin}?key=${this.key}`;
  }

  /**
   * Whether the start page may be answered. Else it has been answered otherwise: a good key led to the plain
   * address, which `onEntered` learns, and anybody without one was told where to find it.
   */
  admit(request: IncomingMessage, response: ServerResponse, onEntered: () => void): boolean {
    const key = new URL(request.url ?? '/', this.origin).searchParams.get('key');
    const isKnown = this.knows(request);
    const enters = !isKnown && key !== null && isSame(key, this.key);
    if (!isKnown && !enters) {
      response.writeHead(403, { 'Content-Type': 'text/html; charset=utf-8' }).end(WHERE_TO_GO);
      return false;
    }
    const lasting = `Path=/; HttpOnly; SameSite=Lax; Max-Age=${FOUR_HUNDRED_DAYS}`;
    response.setHeader('Set-Cookie', `${this.cookie}=${this.secret}; ${lasting}`);
    if (key === null) return true;
    if (enters) {
      this.key = newSecret();
      onEntered();
    }
    // The key stays neither in the address bar nor in bookmarks.
    response.writeHead(303, { Location: '/' }).end();
    return false;
  }

  knows(request: IncomingMessage): boolean {
    const cookies = (request.headers.cookie ?? '').split(/; */);
    return cookies.some(cookie => isSame(cookie, `${this.cookie}=${this.secret}`));
  }
}

/** The secret in a file that only the user can read; a new one where there is none. */
export async function lastingSecret(path: string): Promise<string> {
  const known = await readFile(path, 'utf8').catch(() => '');
  if (known.length === SECRET_LENGTH) return known;
  const secret = newSecret();
  await writeFile(path, secret, { mode: 0o600 });
  return secret;
}

const SECRET_LENGTH = 32;

export const newSecret = (): string => randomBytes((SECRET_LENGTH / 4) * 3).toString('base64url');

/** Compares in the same time wherever the texts differ. */
export function isSame(given: string, expected: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(expected)];
  return a.length === b.length && timingSafeEqual(a, b);
}
