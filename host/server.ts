import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { answerRequests, visitsTo } from './answer-requests';
import { addEntrance } from './entrance';
import { addFileOperations } from './file-operations';
import { addGenerativeOperations } from './generative/generative-operations';
import type { ServiceSettings } from './generative/service-settings';
import { asHostError } from './host-error';
import { addInvitations } from './invitations';
import { addLivePages } from './live-pages';
import { noteRunningHost } from './one-host';
import { currentPages } from './page-files';
import { People, type Person } from './people';
import { addRoomOperations } from './rooms/room-operations';
import { Routes } from './routes';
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
  const { page, listen = LOOPBACK } = options;
  const proxy = options.address ? proxyOrigin(options.address) : null;
  if (listen !== LOOPBACK && !proxy)
    throw new Error(
      'Other machines reach it only through a proxy that speaks https. TESSARY_ADDRESS names that.',
    );
  const people = await People.open(options.folder, options.username);
  const routes = new Routes();
  const rooms = await addRoomOperations(routes, people, currentPages(page));
  const server = createServer({ requestTimeout: LONGEST_REQUEST });
  server.timeout = LONGEST_SILENCE;
  server.on('close', () => rooms.close());
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port, listen, resolve);
  });
  // No request arrives before this function waits again, and by then all of them are answered.
  const { port } = server.address() as AddressInfo;
  const origin = proxy ?? new URL(`http://${LOOPBACK}:${port}`).origin;
  const visitOf = visitsTo(origin, people);
  answerRequests(server, { origin, page, routes, visitOf });
  const disconnectHere = openWebSockets(server, routes, visitOf);
  const disconnect = (person: Person) => {
    disconnectHere(person);
    rooms.disconnect(person);
  };
  const addressFor = async (person: Person) => `${origin}/#key=${await people.newKey(person)}`;
  const onEntered = async (person: Person) => {
    if (person === people.owner) options.onEntered?.(await addressFor(person));
  };
  addFileOperations(routes);
  addPicturesOfTheWeb(routes);
  addLivePages(routes);
  addEntrance(routes, people, { onEntered, service: addGenerativeOperations(routes, options.service) });
  addInvitations(routes, { people, addressFor, disconnect });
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
