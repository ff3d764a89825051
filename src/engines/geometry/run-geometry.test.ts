/*
 * Checks where jobs run and how loading recovers from errors, without a browser: `fetch` is
 * stubbed to serve the wasm file from disk, and `Worker` is undefined until a test calls `stage`.
 * The engine and its promises live in module variables of `run-geometry`, so each test imports a
 * new copy of it through `client`. Tests set `StagedWorker.receive` to decide whether a posted job
 * is answered or left waiting.
 */
import { readFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { makeAnchor } from '../../core/geometry/curves';
import { GeomOp, type GeomShape } from './geometry-codec';
import type { GeometryRequest } from './geometry-worker';

const wasm = readFileSync(new URL('./geometry.wasm', import.meta.url));
let client: typeof import('./run-geometry');

/** Stands in for the worker; each test says what becomes of the messages. */
class StagedWorker extends EventTarget {
  static started: StagedWorker[] = [];
  static receive: (worker: StagedWorker, request: GeometryRequest) => void = () => {};
  terminated = false;

  constructor() {
    super();
    StagedWorker.started.push(this);
  }
  postMessage(request: GeometryRequest) {
    StagedWorker.receive(this, request);
  }
  reply(data: unknown) {
    this.dispatchEvent(new MessageEvent('message', { data }));
  }
  terminate() {
    this.terminated = true;
  }
}

beforeEach(async () => {
  vi.stubGlobal('fetch', async () => new Response(wasm, { headers: { 'content-type': 'application/wasm' } }));
  vi.stubGlobal('Worker', undefined);
  // Must come before the import, which would otherwise return the copy whose engine an earlier
  // test has loaded.
  vi.resetModules();
  client = await import('./run-geometry');
  StagedWorker.started = [];
});

afterEach(() => vi.unstubAllGlobals());

const stage = () => vi.stubGlobal('Worker', StagedWorker);

function ring(count: number): GeomShape {
  const anchors = Array.from({ length: count }, (_, i) => {
    const angle = (i / count) * 2 * Math.PI;
    return makeAnchor(100 * Math.cos(angle), 100 * Math.sin(angle));
  });
  return { subpaths: [{ anchors, closed: true }], filled: true };
}

test('only jobs above 600 anchors leave the page', async () => {
  stage();
  const sent: number[] = [];
  StagedWorker.receive = (worker, request) => {
    sent.push(request.input.length);
    // This answer decodes to an empty list, while the page returns one shape for a ring, so the
    // result alone tells where a job ran.
    worker.reply({ answer: new Float64Array([0]) });
  };
  // The limit itself still counts as small: 600 stays in the page, 601 leaves it.
  expect(await client.runGeometry(GeomOp.UNITE, [ring(600)])).toHaveLength(1);
  expect(sent).toHaveLength(0);
  expect(await client.runGeometry(GeomOp.UNITE, [ring(601)])).toEqual([]);
  expect(await client.runGeometry(GeomOp.UNITE, [ring(601)], [], { worker: false })).toHaveLength(1);
  expect(sent).toHaveLength(1);
});

test('when the worker cannot start, every waiting job is done in the page', async () => {
  stage();
  const received = vi.fn();
  StagedWorker.receive = received;
  const jobs = [5, 6, 7].map(count => client.runGeometry(GeomOp.UNITE, [ring(count)], [], { worker: true }));
  // The worker only starts once the engine has loaded, so `started[0]` doesn't exist before the
  // first message. The mock never replies, which keeps all three jobs waiting.
  await vi.waitFor(() => expect(received).toHaveBeenCalled());
  StagedWorker.started[0].dispatchEvent(new Event('error'));
  const counts = (await Promise.all(jobs)).map(([result]) => result.subpaths[0].anchors.length);
  expect(counts).toEqual([5, 6, 7]);
  expect(StagedWorker.started[0].terminated).toBe(true);
  // Even a job that asks for the worker is now done in the page; no second one is started.
  await client.runGeometry(GeomOp.UNITE, [ring(5)], [], { worker: true });
  expect(StagedWorker.started).toHaveLength(1);
});

test('a failed download is reported and tried again', async () => {
  const answering = globalThis.fetch;
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }));
  await expect(client.loadGeometryEngine()).rejects.toThrow('Could not load the geometry engine.');
  expect(client.loadedGeometryEngine()).toBeNull();
  expect(() => client.runGeometrySync(GeomOp.UNITE, [])).toThrow('The geometry engine is not loaded yet.');
  // Puts back the stub from `beforeEach`. The next load only succeeds because the failed one
  // cleared its stored promises; otherwise it would get the same rejection again.
  vi.stubGlobal('fetch', answering);
  await client.loadGeometryEngine();
  expect(client.runGeometrySync(GeomOp.UNITE, [ring(5)])).toHaveLength(1);
});
