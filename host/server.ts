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
  /** The folder of the built page. */
  page: string;
  /** The folder for the owner's files. */
  folder: string;
  username: string;
  /** 0 picks any free port. */
  port: number;
  /** The https address of a proxy through which others reach the host. */
  address?: string;
  /** The network address to listen on, for a proxy on another machine. Only this machine by default. */
  listen?: string;
  /** The service that generates text and pictures. Without it, those features are off. */
  service?: ServiceSettings;
  /** Called with a new address whenever a browser has used the last one. */
  onEntered?(nextAddress: string): void;
}

const LOOPBACK = '127.0.0.1';

/** Large uploads may take long on a phone. Silent connections are closed sooner. */
const LONGEST_REQUEST = 3_600_000;
const LONGEST_SILENCE = 60_000;

/**
 * Starts the host. It serves the page to everybody, and files to known people; the returned `address` lets
 * the first browser in. Other sites in the same browser can reach the host as well, so every request must
 * name this host and come from its own page, and requests for files need a token.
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

  /** Reads who sends a request. Throws if it names another host or comes from another site. */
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
      // Browsers keep separate storage per host name, and with it separate settings and unsaved drawings.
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
      // Browsers only read an answer once they have sent everything.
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
    // The disk may be full. People with access can still come in and free some space.
    console.error(`Only browsers that are known already get in. ${asHostError(error).message}`);
    return { server, address: `${origin}/` };
  }
}

function proxyOrigin(address: string): string {
  const { protocol = '', href = '', origin = '' } = URL.canParse(address) ? new URL(address) : {};
  if (protocol === 'https:' && href === `${origin}/`) return origin;
  throw new Error(`TESSARY_ADDRESS has to look like https://draw.example.org, not like ${address}.`);
}

/** Returns the URL of a request. Throws if its path is invalid. */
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
    // Sent without an error status, which browsers would log. Asking whether a file exists is no error.
    response.writeHead(204).end();
    return;
  }
  response.writeHead(status, { 'Content-Type': 'application/json' });
  response.end(JSON.stringify({ code, message }));
}
