import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { contentPolicy } from './content-policy';
import { addEntrance } from './entrance';
import { addFileOperations } from './file-operations';
import { addGenerativeOperations } from './generative/generative-operations';
import type { ServiceSettings } from './generative/service-settings';
import { asHostError, HostError } from './host-error';
import { addInvitations } from './invitations';
import { jsonAnswers } from './json-answers';
import { addLivePages } from './live-pages';
import { noteRunningHost } from './one-host';
import { currentPages, servePage } from './page-files';
import { People, type Person } from './people';
import { addRoomOperations } from './rooms/room-operations';
import { Routes, type Visit } from './routes';
import { addPicturesOfTheWeb } from './web-pictures';
import { openWebSockets } from './web-sockets';

export interface HostOptions {
  /** The built page. */
  page: string;
  /** Where the files lie of whoever starts the host. */
  folder: string;
  username: string;
  /** 0 takes any free port. */
  port: number;
  /** Where others reach the host: at a proxy that speaks https with them and http with the host. */
  address?: string;
  /** From which network the proxy comes; without it, from this machine. */
  listen?: string;
  /** What answers with texts and pictures; without it, the page's people have no such features. */
  service?: ServiceSettings;
  /** Learns the address for another browser whenever one has used the last. */
  onEntered?(nextAddress: string): void;
}

const LOOPBACK = '127.0.0.1';

/** Photos take long on a phone's line; whoever says and takes nothing is gone sooner. */
const LONGEST_REQUEST = 3_600_000;
const LONGEST_SILENCE = 60_000;

/**
 * Serves the page to everybody, and their files to the people whom it knows; `address` lets the first browser in. Other
 * pages in the same browser can reach the address too, so every request must name this host and come from its own page,
 * and those for files need a token.
 */
export async function startHost(options: HostOptions): Promise<{ server: Server; address: string }> {
  const { listen = LOOPBACK } = options;
  const proxy = options.address ? proxyOrigin(options.address) : null;
  if (listen !== LOOPBACK && !proxy)
    throw new Error(
      'Other machines reach it only through a proxy that speaks https. TESSARY_ADDRESS names that.',
    );
  const people = await People.open(options.folder, options.username);
  const routes = new Routes();
  const addressFor = async (person: Person) => `${origin}/#key=${await people.newKey(person)}`;
  addFileOperations(routes);
  addPicturesOfTheWeb(routes);
  addLivePages(routes);
  const service = addGenerativeOperations(routes, options.service);
  const rooms = await addRoomOperations(routes, people, currentPages(options.page));
  const onEntered = async (person: Person) => {
    if (person === people.owner) options.onEntered?.(await addressFor(person));
  };
  addEntrance(routes, people, { onEntered, service });

  /** Who asks for what, if this host is meant and none but its own page asks. */
  const visitOf = (request: IncomingMessage, token: string): Visit<Person | null> & { path: string } => {
    const { host, origin: from = origin } = request.headers;
    if (host !== new URL(origin).host) throw new HostError(403, 'forbidden', 'This host has another name.');
    if (from !== origin) throw new HostError(403, 'forbidden', 'Only the page of this host may ask it.');
    const { pathname: path, searchParams: query } = addressOf(origin, request);
    return { person: people.withToken(token), token, path, query, request };
  };

  const send = jsonAnswers();
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    response.setHeader('X-Content-Type-Options', 'nosniff');
    response.setHeader('Referrer-Policy', 'no-referrer');
    response.setHeader('Cross-Origin-Resource-Policy', 'same-origin');
    response.setHeader('Content-Security-Policy', contentPolicy());
    if (`http://${request.headers.host}` === origin.replace(LOOPBACK, 'localhost')) {
      // Under two names, a browser would keep two sets of settings and unsaved drawings.
      response.writeHead(307, { Location: addressOf(origin, request).href }).end();
      return;
    }
    const { path, ...visit } = visitOf(request, String(request.headers['x-tessary-token'] ?? ''));
    const method = request.method === 'HEAD' ? 'GET' : (request.method ?? '');
    const run = routes.operation(method, path);
    if (run) {
      const result = (await run({ ...visit, response })) ?? null;
      if (!response.headersSent) send(response, result);
      return;
    }
    if (method !== 'GET') throw new HostError(404, 'unknown_operation', 'There is no such operation.');
    await servePage(options.page, path, response);
  };

  const server = createServer({ requestTimeout: LONGEST_REQUEST }, (request, response) => {
    answer(request, response).catch(error => {
      refuse(response, error);
      // Browsers only hear an answer after they were heard out.
      request.resume();
    });
  });
  server.timeout = LONGEST_SILENCE;
  server.on('close', () => rooms.close());
  const disconnectHere = openWebSockets(server, routes, visitOf);
  const disconnect = (person: Person) => {
    disconnectHere(person);
    rooms.disconnect(person);
  };
  addInvitations(routes, { people, addressFor, disconnect });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port, listen, resolve);
  });
  const { port } = server.address() as AddressInfo;
  const origin = proxy ?? new URL(`http://${LOOPBACK}:${port}`).origin;
  try {
    server.on('close', await noteRunningHost(people.folder, port, listen));
    return { server, address: await addressFor(people.owner) };
  } catch (error) {
    // The disk may be full, and people with access can make room.
    console.error(`Only browsers that are known already get in. ${asHostError(error).message}`);
    return { server, address: `${origin}/` };
  }
}

function proxyOrigin(address: string): string {
  const { protocol = '', href = '', origin = '' } = URL.canParse(address) ? new URL(address) : {};
  if (protocol === 'https:' && href === `${origin}/`) return origin;
  throw new Error(`TESSARY_ADDRESS has to look like https://draw.example.org, not like ${address}.`);
}

/** Where a request goes: its path may be anything that somebody could write. */
function addressOf(origin: string, { url = '/' }: IncomingMessage): URL {
  try {
    return new URL(origin + url);
  } catch {
    throw new HostError(400, 'invalid_path', 'This is no address.');
  }
}

function refuse(response: ServerResponse, error: unknown): void {
  if (response.headersSent || response.destroyed) {
    response.destroy();
    return;
  }
  const { status, code, message } = asHostError(error);
  if (status === 500 && !(error instanceof HostError)) console.error(error);
  if (code === 'not_found') {
    // Asking whether something is there is no error, and browsers report every error status.
    response.writeHead(204).end();
    return;
  }
  response.writeHead(status, { 'Content-Type': 'application/json' });
  response.end(JSON.stringify({ code, message }));
}
