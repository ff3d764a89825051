import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import type { WebSocket } from 'ws';
import { HostError } from './host-error';
import type { Person } from './people';

/** A request and who sent it. */
export interface Visit<Visitor = Person> {
  person: Visitor;
  /** The token or guest secret that the page sends. */
  token: string;
  query: URLSearchParams;
  request: IncomingMessage;
}

export interface Call<Visitor = Person> extends Visit<Visitor> {
  response: ServerResponse;
}

/** Answers a request. The result is sent as JSON, unless the operation has already sent a response. */
export type Operation<Visitor = Person> = (call: Call<Visitor>) => Promise<unknown>;

/** Returns a function that handles the open socket, or throws a `HostError`. */
export type Admission<Visitor = Person> = (visit: Visit<Visitor>) => (socket: WebSocket) => void;

/** Takes over the connection of a web socket before it is open, or throws a `HostError`. */
export type Passage = (visit: Visit<Person | null>, line: Duplex, head: Buffer) => void;

/** The routes of the host besides the page's files. Each feature adds its own. */
export class Routes {
  private readonly operations = new Map<string, Operation<Person | null>>();
  private readonly admissions = new Map<string, Admission<Person | null>>();
  private readonly passages = new Map<string, Passage>();

  /** Adds an operation for known people, by method and path, such as `POST /host/stat`. */
  answer(route: string, run: Operation): void {
    this.answerAnyone(route, async call => run(forPerson(call)));
  }

  /** Adds an operation that is open to strangers and has to check access itself. */
  answerAnyone(route: string, run: Operation<Person | null>): void {
    add(this.operations, route, run);
  }

  /** Accepts web sockets of known people at a path. */
  connect(path: string, admit: Admission): void {
    add(this.admissions, path, visit => admit(forPerson(visit)));
  }

  /** Has another process accept web sockets at a path, also from strangers. */
  passOn(path: string, pass: Passage): void {
    add(this.passages, path, pass);
  }

  operation(method: string, path: string): Operation<Person | null> | undefined {
    return this.operations.get(`${method} ${path}`);
  }

  admission(path: string): Admission<Person | null> | undefined {
    return this.admissions.get(path);
  }

  passage(path: string): Passage | undefined {
    return this.passages.get(path);
  }
}

/** Throws if the route exists, since one of the two would never be called. */
function add<T>(owners: Map<string, T>, route: string, owner: T): void {
  if (owners.has(route)) throw new Error(`${route} has an owner already.`);
  owners.set(route, owner);
}

function forPerson<T extends Visit<Person | null>>(visit: T): T & { person: Person } {
  const { person } = visit;
  if (!person) throw new HostError(403, 'wrong_token', 'Only the page of this host may use its files.');
  return { ...visit, person };
}
