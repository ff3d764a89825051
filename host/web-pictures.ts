import { type LookupAddress, lookup } from 'node:dns';
import type { IncomingMessage } from 'node:http';
import { request } from 'node:https';
import { BlockList, isIP, type LookupFunction } from 'node:net';
import { networkInterfaces } from 'node:os';
import { pipeline } from 'node:stream/promises';
import { HostError } from './host-error';
import type { Routes } from './routes';

const MOST_BYTES = 134_217_728;
const MOST_REDIRECTS = 5;
const PATIENCE = 30_000;

/** Networks outside the open web: this machine, private networks, and ranges that lead to those. */
const CLOSED_NETWORKS = {
  ipv4: [
    '0.0.0.0/8',
    '10.0.0.0/8',
    '100.64.0.0/10',
    '127.0.0.0/8',
    '169.254.0.0/16',
    '172.16.0.0/12',
    '192.0.0.0/24',
    '192.0.2.0/24',
    '192.88.99.0/24',
    '192.168.0.0/16',
    '198.18.0.0/15',
    '198.51.100.0/24',
    '203.0.113.0/24',
    '224.0.0.0/3',
  ],
  // Public IPv6 addresses begin with 2 or 3, except for ranges that embed IPv4 addresses.
  ipv6: ['::/3', '4000::/2', '8000::/1', '2001::/23', '2001:db8::/32', '2002::/16'],
};

/** Whether an IP address belongs to the open web, and not to this machine or its networks. */
export function isOnOpenWeb(address: string): boolean {
  if (!isIP(address)) return false;
  const family = isIP(address) === 6 ? 'ipv6' : 'ipv4';
  const own = Object.values(networkInterfaces())
    .flatMap(list => list ?? [])
    .filter(each => each.family.toLowerCase() === family)
    .flatMap(({ cidr }) => cidr ?? []);
  const closed = new BlockList();
  for (const network of [...CLOSED_NETWORKS[family], ...own]) {
    const [start, prefix] = network.split('/');
    closed.addSubnet(start, Number(prefix), family);
  }
  return !closed.check(address, family);
}

/**
 * Fetches pictures for the page, which can't request them from other servers itself. The addresses come from
 * untrusted tables, so only the open web is contacted, by https, also after redirects.
 */
export function addPicturesOfTheWeb(routes: Routes): void {
  routes.answer('POST /host/web-picture', async ({ query, response }) => {
    const address = query.get('address') ?? '';
    const picture = await fetchFrom(address).catch(error => {
      throw error instanceof HostError ? error : notLoaded(address);
    });
    response.writeHead(200, { 'Content-Type': 'application/octet-stream' });
    let size = 0;
    await pipeline(
      picture,
      async function* (pieces: AsyncIterable<Buffer>) {
        for await (const piece of pieces) {
          size += piece.length;
          if (size > MOST_BYTES) throw notLoaded(address);
          yield piece;
        }
      },
      response,
    );
  });
}

async function fetchFrom(address: string, redirects = MOST_REDIRECTS): Promise<IncomingMessage> {
  const url = URL.canParse(address) ? new URL(address) : null;
  if (url?.protocol !== 'https:' || isClosedNumber(url)) throw notLoaded(address);
  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    const asked = request(
      url,
      { lookup: openLookup, auth: undefined, timeout: PATIENCE, agent: false },
      resolve,
    );
    asked.on('timeout', () => asked.destroy(new Error('The server is silent.')));
    asked.on('error', reject);
    asked.end();
  });
  const { statusCode = 0, headers } = answer;
  if (statusCode >= 200 && statusCode < 300) return answer;
  answer.destroy();
  if (statusCode < 300 || statusCode >= 400 || !headers.location || !redirects) throw notLoaded(address);
  return fetchFrom(new URL(headers.location, url).href, redirects - 1);
}

/** Checks an IP address in a URL, since those aren't looked up. */
function isClosedNumber({ hostname }: URL): boolean {
  const number = hostname.replace(/^\[|\]$/g, '');
  return isIP(number) > 0 && !isOnOpenWeb(number);
}

/**
 * Resolves a host name to public addresses only. Checking here covers the address that is really connected
 * to, so a later DNS answer can't change it.
 */
const openLookup: LookupFunction = (name, options, found) => {
  lookup(name, { ...options, all: true }, (error, all: LookupAddress[]) => {
    const open = error ? [] : all.filter(({ address }) => isOnOpenWeb(address));
    if (!open.length) found(error ?? new Error(`${name} is not on the open web.`), '', 4);
    else if (options.all) found(null, open);
    else found(null, open[0].address, open[0].family);
  });
};

const notLoaded = (address: string) => new HostError(502, 'not_loaded', `Could not load ${address}`);
