import type { IncomingMessage, Server, ServerResponse } from 'node:http';
import { contentPolicy } from './content-policy';
import { asHostError, HostError } from './host-error';
import { jsonAnswers } from './json-answers';
import { servePage } from './page-files';
import type { People, Person } from './people';
import type { Routes, Visit } from './routes';

/** Reads who sends a request. Throws if it names another host or comes from another site. */
export type VisitOf = (request: IncomingMessage, token: string) => Visit<Person | null> & { path: string };

export function visitsTo(origin: string, people: People): VisitOf {
  return (request, token) => {
    const { host, origin: from = origin } = request.headers;
    if (host !== new URL(origin).host) throw new HostError(403, 'forbidden', 'This host has another name.');
    if (from !== origin) throw new HostError(403, 'forbidden', 'Only the page of this host may ask it.');
    const { pathname: path, searchParams: query } = addressOf(origin, request);
    return { person: people.withToken(token), token, path, query, request };
  };
}

/** Answers requests with the operations of `routes`, and all others with the files in the `page` folder. */
export function answerRequests(
  server: Server,
  { origin, page, routes, visitOf }: { origin: string; page: string; routes: Routes; visitOf: VisitOf },
): void {
  const send = jsonAnswers();
  const localhost = origin.replace('127.0.0.1', 'localhost');
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    response.setHeader('X-Content-Type-Options', 'nosniff');
    response.setHeader('Referrer-Policy', 'no-referrer');
    response.setHeader('Cross-Origin-Resource-Policy', 'same-origin');
    response.setHeader('Content-Security-Policy', contentPolicy());
    if (`http://${request.headers.host}` === localhost) {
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
    await servePage(page, path, response);
  };
  server.on('request', (request: IncomingMessage, response: ServerResponse) => {
    answer(request, response).catch(error => {
      refuse(response, error);
      // Browsers only read an answer once they have sent everything.
      request.resume();
    });
  });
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
