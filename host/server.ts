import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, resolve } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { contentPolicy } from './content-policy';
import { asHostError, HostError } from './host-error';
import { isSame, KnownBrowsers, lastingSecret, newSecret } from './known-browsers';
import { LivePages } from './live-pages';
import { servePage } from './page-files';
import { UserFiles } from './user-files';
import { UserValues } from './user-values';

export interface HostOptions {
  /** The built page. */
  page: string;
  /** Where the user's files lie. */
  folder: string;
  username: string;
  /** 0 takes any free port. */
  port: number;
  /** Learns the address for another browser whenever one has used the last. */
  onEntered?(nextAddress: string): void;
}

const LOOPBACK = '127.0.0.1';

/**
 * Serves the page to the user's browsers on this machine, and gives it the user's files; `address` lets the first
 * browser in. Other pages in the same browser can reach the address too, so every request must name this host, and
 * those for files need the token that only the page served from here can read.
 */
export async function startHost(options: HostOptions): Promise<{ server: Server; address: string }> {
  const { page, username } = options;
  const token = newSecret();
  const files = await UserFiles.open(options.folder, username);
  const secret = await lastingSecret(join(options.folder, 'AppData', '.browsers'));
  const pages = new LivePages();
  const operations = fileOperations(files, new UserValues(files), pages);

  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    response.setHeader('X-Content-Type-Options', 'nosniff');
    response.setHeader('Referrer-Policy', 'no-referrer');
    response.setHeader('Cross-Origin-Resource-Policy', 'same-origin');
    response.setHeader('Content-Security-Policy', contentPolicy());
    const name = `http://${request.headers.host}/`;
    if (name === origin.replace(LOOPBACK, 'localhost')) {
      // Under two names, a browser would keep two sets of settings and unsaved drawings.
      response.writeHead(307, { Location: origin.slice(0, -1) + request.url }).end();
      return;
    }
    if (name !== origin) throw new HostError(403, 'forbidden', 'This host has another name.');
    const url = new URL(request.url ?? '/', origin);
    const operation = /^\/host\/([a-z]+)$/.exec(url.pathname)?.[1];
    if (!operation) {
      if (request.method !== 'GET') throw new HostError(405, 'method', 'Only GET is answered here.');
      const admits = () => browsers.admit(request, response, () => options.onEntered?.(browsers.address));
      await servePage(page, url.pathname, response, {
        admits,
        secrets: { token, username, folder: resolve(options.folder) },
      });
      return;
    }
    if (request.method !== 'POST' || !isSame(String(request.headers['x-tessary-token'] ?? ''), token))
      throw new HostError(403, 'wrong_token', 'Only the page of this host may use its files.');
    const run = operations.get(operation);
    if (!run) throw new HostError(404, 'unknown_operation', 'There is no such operation.');
    await run(url.searchParams, request, response);
  };

  const server = createServer((request, response) => {
    answer(request, response).catch(error => {
      refuse(response, error);
      // Browsers only hear an answer after they were heard out.
      request.resume();
    });
  });
  server.on('upgrade', (request, line) => {
    const url = new URL(request.url ?? '/', origin);
    const isOwnPage = `${request.headers.origin}/` === origin && browsers.knows(request);
    if (isOwnPage && url.pathname === '/host/live')
      pages.connect(request, line, url.searchParams.get('session') ?? '');
    else line.destroy();
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject);
    server.listen(options.port, LOOPBACK, resolve);
  });
  const { port } = server.address() as AddressInfo;
  const origin = new URL(`http://${LOOPBACK}:${port}`).href;
  const browsers = new KnownBrowsers(secret, origin);
  return { server, address: browsers.address };
}

type Operation = (
  query: URLSearchParams,
  request: IncomingMessage,
  response: ServerResponse,
) => Promise<void>;

/** What the page's file interface asks for, by the last part of the address. */
function fileOperations(files: UserFiles, values: UserValues, pages: LivePages): Map<string, Operation> {
  const answering =
    (run: (query: URLSearchParams, request: IncomingMessage) => Promise<unknown>): Operation =>
    async (query, request, response) => {
      const result = (await run(query, request)) ?? null;
      response.writeHead(200, { 'Content-Type': 'application/json' }).end(JSON.stringify(result));
    };
  const path = (query: URLSearchParams) => query.get('path') ?? '';
  const key = (query: URLSearchParams) => query.get('key') ?? '';
  return new Map<string, Operation>([
    ['stat', answering(query => files.stat(path(query)))],
    ['readdir', answering(query => files.list(path(query)))],
    ['mkdir', answering(query => files.makeFolder(path(query)))],
    ['rename', answering(query => files.rename(path(query), query.get('name') ?? ''))],
    ['delete', answering(query => files.delete(path(query), query.has('recursive')))],
    [
      'write',
      answering((query, request) =>
        files.write(path(query), request, {
          dedupeName: query.has('dedupeName'),
          unchangedSince: Number(query.get('unchangedSince')),
        }),
      ),
    ],
    [
      'read',
      async (query, _, response) => {
        const data = await files.read(path(query));
        response.writeHead(200, { 'Content-Type': 'application/octet-stream' });
        await pipeline(data, response);
      },
    ],
    ['get', answering(query => values.get(key(query)))],
    ['set', answering((query, request) => values.set(key(query), request))],
    ['del', answering(query => values.delete(key(query)))],
    ['live', answering(async () => pages.sessions)],
  ]);
}

function refuse(response: ServerResponse, error: unknown): void {
  if (response.headersSent) {
    response.destroy();
    return;
  }
  const { status, code, message } = asHostError(error);
  if (code === 'not_found') {
    // Asking whether something is there is no error, and browsers report every error status.
    response.writeHead(204).end();
    return;
  }
  response.writeHead(status, { 'Content-Type': 'application/json' });
  response.end(JSON.stringify({ code, message }));
}
