import type { IncomingMessage, ServerResponse } from 'node:http';
import type { Duplex } from 'node:stream';
import type { WebSocket } from 'ws';
import { HostError } from './host-error';
import type { Person } from './people';

/** Who asks for what. */
export interface Visit<Visitor = Person> {
  person: Visitor;
  /** What the page shows to be known by. */
  token: string;
  query: URLSearchParams;
  request: IncomingMessage;
}

export interface Call<Visitor = Person> extends Visit<Visitor> {
  response: ServerResponse;
}

/** What it returns is answered as JSON, unless it has answered by itself. */
export type Operation<Visitor = Person> = (call: Call<Visitor>) => Promise<unknown>;

/** Refuses with a `HostError`, or tells what to do with the socket once that is open. */
export type Admission<Visitor = Person> = (visit: Visit<Visitor>) => (socket: WebSocket) => void;

/** Hands the line of a web socket on before that is open, or refuses it with a `HostError`. */
export type Passage = (visit: Visit<Person | null>, line: Duplex, head: Buffer) => void;

/** What the host answers beside the files of the page; each feature adds its own. */
export class Routes {
  private readonly operations = new Map<string, Operation<Person | null>>();
  private readonly admissions = new Map<string, Admission<Person | null>>();
  private readonly passages = new Map<string, Passage>();

  /** Adds an operation by method and path, such as `POST /host/stat`, for the people whom the host knows. */
  answer(route: string, run: Operation): void {
    this.answerAnyone(route, async call => run(forPerson(call)));
  }

  /** Adds an operation that strangers reach, too: it looks by itself who may have what. */
  answerAnyone(route: string, run: Operation<Person | null>): void {
    add(this.operations, route, run);
  }

  /** Takes web sockets at a path from the people whom the host knows. */
  connect(path: string, admit: Admission): void {
    add(this.admissions, path, visit => admit(forPerson(visit)));
  }

  /** Has another process take web sockets at a path, also those of strangers. */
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

/** Of two features with one route, the first would never be asked again. */
function add<T>(owners: Map<string, T>, route: string, owner: T): void {
  if (owners.has(route)) throw new Error(`${route} has an owner already.`);
  owners.set(route, owner);
}

function forPerson<T extends Visit<Person | null>>(visit: T): T & { person: Person } {
  const { person } = visit;
  if (!person) throw new HostError(403, 'wrong_token', 'Only the page of this host may use its files.');
  return { ...visit, person };
}
