import { newUuid } from '../../base/new-uuid';
import { HOST_AWAY } from '../store/storage-errors';

const STORED = 'tessary:host-secret';

/** What the local host tells the pages of those whom it knows. */
export interface HostAccess {
  token: string;
  username: string;
  uuid: string;
  /** Where the user's files lie on the disk, for who started the host. */
  folder: string | null;
  /** The service for texts and pictures that is set up; null without one. */
  service?: { isLocal: boolean } | null;
}

/** By which the host knows this browser. */
let secret = '';
try {
  secret = localStorage.getItem(STORED) ?? '';
} catch {
  // Where pages may keep nothing, each is let in by an address of its own.
}

/** Of which build this page is, as the host named it when it served the page. */
export const pageBuild = (): string =>
  document.querySelector('meta[name="tessary-host"]')?.getAttribute('content') ?? '';

/** Whether the local host serves this page, and no other server. */
export function isServedByHost(page: Document = document): boolean {
  return !!page.querySelector('meta[name="tessary-host"]');
}

/**
 * Asks the host in: with the secret by which it knows this browser, else with the key in the page's address, for which
 * it gives such a secret. Fails with what the host says to whom it doesn't know.
 */
export async function enterHost(): Promise<HostAccess> {
  const key = new URLSearchParams(location.hash.slice(1)).get('key') ?? '';
  const headers = { 'X-Tessary-Secret': secret, 'X-Tessary-Key': key };
  const response = await askHost('enter', {}, { headers });
  // The key stays neither in the address bar nor in bookmarks.
  if (key) history.replaceState(null, '', location.pathname);
  const answer = await response.json();
  if (!response.ok) throw Object.assign(new Error(answer.message), answer);
  if (answer.secret) keepSecret(answer.secret);
  return answer;
}

/**
 * The same after the host was away. While it isn't running, anybody on its machine can take its address: the secret goes
 * only to who knows this browser already.
 */
export async function enterHostAgain(): Promise<HostAccess> {
  const known = await hashOf(secret);
  const challenge = newUuid();
  const response = await askHost('prove', { browser: known.slice(0, 8), challenge });
  const proof = await response.json().catch(() => null);
  if (proof === (await hashOf(`${known} ${location.host} ${challenge}`))) return enterHost();
  throw Object.assign(
    new Error('Tessary no longer knows this browser, or another program has taken its address.'),
    {
      code: 'other_host',
    },
  );
}

/** Asks for an operation by its name or its whole path. Fails with a sentence for the user when the host can't be reached. */
export async function askHost(
  operation: string,
  query: Record<string, string>,
  request: RequestInit & { headers?: Record<string, string> } = {},
): Promise<Response> {
  const path = operation.startsWith('/') ? operation : `/host/${operation}`;
  const build = pageBuild();
  const headers = build && { headers: { ...request.headers, 'X-Tessary-Page': build } };
  const asked = fetch(`${path}?${new URLSearchParams(query)}`, { ...request, ...headers, method: 'POST' });
  const response = await asked.catch(() => null);
  if (response && !isOfProxy(response)) return response;
  const isHere = location.protocol === 'http:';
  throw Object.assign(new Error(isHere ? ENDED : NO_LINE), { code: HOST_AWAY });
}

/** The host speaks http with its own machine alone, where whoever reads this can start it. */
const ENDED = 'The program that keeps your files has ended. Start Tessary again, then retry.';
const NO_LINE = 'There is no line to your files right now. Check your connection, or retry in a moment.';

/** A proxy answers in the place of a host that is away; the host itself refuses in JSON. */
const isOfProxy = ({ status, headers }: Response): boolean =>
  status >= 502 && status <= 504 && !headers.get('content-type')?.includes('json');

function keepSecret(given: string): void {
  secret = given;
  try {
    localStorage.setItem(STORED, given);
  } catch {
    // This page remembers it.
  }
}

/** As the host writes the hashes of its secrets. */
export async function hashOf(text: string): Promise<string> {
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
  const letters = btoa(String.fromCharCode(...new Uint8Array(hash)));
  return letters.replaceAll('+', '-').replaceAll('/', '_').replace('=', '');
}
