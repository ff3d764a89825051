import { newUuid } from '../../base/new-uuid';
import { HOST_AWAY } from '../store/storage-errors';

const STORED = 'tessary:host-secret';

/** What the host tells pages with access. */
export interface HostAccess {
  token: string;
  username: string;
  uuid: string;
  /** The folder of the user's files on disk. Null for everybody but the owner. */
  folder: string | null;
  /** The service that generates text and pictures, or null. */
  service?: { isLocal: boolean } | null;
}

/** Identifies this browser to the host. */
let secret = '';
try {
  secret = localStorage.getItem(STORED) ?? '';
} catch {
  // Without storage, every page needs an address with a key.
}

/** The build of this page, as the host stated when it served the page. */
export const pageBuild = (): string =>
  document.querySelector('meta[name="tessary-host"]')?.getAttribute('content') ?? '';

/** Whether the page was served by the local host, not by another server. */
export function isServedByHost(): boolean {
  return !!document.querySelector('meta[name="tessary-host"]');
}

/**
 * Signs in to the host with this browser's secret, or with the key in the page's address, which is exchanged
 * for a secret. Throws the host's error if access is denied.
 */
export async function enterHost(): Promise<HostAccess> {
  const key = new URLSearchParams(location.hash.slice(1)).get('key') ?? '';
  const headers = { 'X-Tessary-Secret': secret, 'X-Tessary-Key': key };
  const response = await askHost('enter', {}, { headers });
  // Removes the key from the address bar and from bookmarks.
  if (key) history.replaceState(null, '', location.pathname);
  const answer = await response.json();
  if (!response.ok) throw Object.assign(new Error(answer.message), answer);
  if (answer.secret) keepSecret(answer.secret);
  return answer;
}

/**
 * Signs in again after the host was unavailable. Another program could have taken its address meanwhile, so
 * the secret is only sent after the host has proved that it knows this browser.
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

/**
 * Sends a request to the host, by name or by path. Throws an error with a message for the user if the host
 * can't be reached.
 */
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

/** For a host on this machine, where the user can restart it. */
const ENDED = 'The program that keeps your files has ended. Start Tessary again, then retry.';
const NO_LINE = 'There is no line to your files right now. Check your connection, or retry in a moment.';

/** Whether a proxy answers for an unavailable host. The host itself sends its errors as JSON. */
const isOfProxy = ({ status, headers }: Response): boolean =>
  status >= 502 && status <= 504 && !headers.get('content-type')?.includes('json');

function keepSecret(given: string): void {
  secret = given;
  try {
    localStorage.setItem(STORED, given);
  } catch {
    // Without storage, it lasts as long as the page.
  }
}

/** Hashes a secret like the host does. */
export async function hashOf(text: string): Promise<string> {
  const hash = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text));
  const letters = btoa(String.fromCharCode(...new Uint8Array(hash)));
  return letters.replaceAll('+', '-').replaceAll('/', '_').replace('=', '');
}
