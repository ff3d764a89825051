/*
 * Registers one POST route under `/host/` for each operation name, which runs on the files or
 * values of the calling person, with arguments from the query and, for `write` and `set`, content
 * from the request.
 */
import { pipeline } from 'node:stream/promises';
import type { Call, Operation, Routes } from './routes';

/** Adds the routes by which pages use the files and stored values of their person. */
export function addFileOperations(routes: Routes): void {
  const path = ({ query }: Call) => query.get('path') ?? '';
  const key = ({ query }: Call) => query.get('key') ?? '';
  const operations: Record<string, Operation> = {
    stat: async call => call.person.files.stat(path(call)),
    readdir: async call => call.person.files.list(path(call)),
    mkdir: async call => call.person.files.makeFolder(path(call)),
    rename: async call => call.person.files.rename(path(call), call.query.get('name') ?? ''),
    delete: async call => call.person.files.delete(path(call), call.query.has('recursive')),
    // The two flags count by their presence, so even `isNew=false` turns one on. A missing
    // `unchangedSince` arrives as 0, since `Number(null)` is 0.
    write: async call =>
      call.person.files.write(path(call), call.request, {
        dedupeName: call.query.has('dedupeName'),
        isNew: call.query.has('isNew'),
        unchangedSince: Number(call.query.get('unchangedSince')),
      }),
    // Awaits the file before the head is written, so that a failure up to then can still be
    // answered with an error status. Afterwards `headersSent` keeps `answerRequests` from adding a
    // JSON answer.
    read: async call => {
      const data = await call.person.files.read(path(call));
      call.response.writeHead(200, { 'Content-Type': 'application/octet-stream' });
      await pipeline(data, call.response);
    },
    get: async call => call.person.values.get(key(call)),
    set: async call => call.person.values.set(key(call), call.request),
    del: async call => call.person.values.delete(key(call)),
  };
  for (const [name, run] of Object.entries(operations)) routes.answer(`POST /host/${name}`, run);
}
