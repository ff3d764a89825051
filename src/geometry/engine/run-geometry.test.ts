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
    if (request.type === 'run') StagedWorker.receive(this, request);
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
  vi.resetModules();
  client = await import('./run-geometry');
  StagedWorker.started = [];
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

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
    if (request.type !== 'run') return;
    sent.push(request.input.length);
    worker.reply({ id: request.id, result: new Float64Array([0]) });
  };
  expect(await client.runGeometry(GeomOp.UNITE, [ring(600)])).toHaveLength(1);
  expect(sent).toHaveLength(0);
  expect(await client.runGeometry(GeomOp.UNITE, [ring(601)])).toEqual([]);
  expect(await client.runGeometry(GeomOp.UNITE, [ring(601)], [], { worker: false })).toHaveLength(1);
  expect(sent).toHaveLength(1);
});

test('when the worker fails, every waiting job is done in the page', async () => {
  stage();
  const received = vi.fn();
  StagedWorker.receive = received;
  const jobs = [5, 6, 7].map(count => client.runGeometry(GeomOp.UNITE, [ring(count)], [], { worker: true }));
  await vi.waitFor(() => expect(received).toHaveBeenCalledTimes(jobs.length));
  StagedWorker.started[0].dispatchEvent(new Event('error'));
  const counts = (await Promise.all(jobs)).map(([result]) => result.subpaths[0].anchors.length);
  expect(counts).toEqual([5, 6, 7]);
  expect(StagedWorker.started[0].terminated).toBe(true);
  await client.runGeometry(GeomOp.UNITE, [ring(5)], [], { worker: true });
  expect(StagedWorker.started).toHaveLength(1);
});

test('a silent worker is replaced, and a job that silences two is given up', async () => {
  await client.loadGeometryEngine();
  stage();
  vi.useFakeTimers();
  let stuck = 0;
  StagedWorker.receive = (worker, request) => {
    if (request.type !== 'run') return;
    stuck ||= request.id;
    const silent = request.id === stuck || worker === StagedWorker.started[0];
    if (!silent) queueMicrotask(() => worker.reply({ id: request.id, result: new Float64Array([0]) }));
  };
  const first = client.runGeometry(GeomOp.UNITE, [ring(5)], [], { worker: true });
  const second = client.runGeometry(GeomOp.UNITE, [ring(6)], [], { worker: true });
  const failed = expect(first).rejects.toThrow('These shapes are too intricate');
  await vi.advanceTimersByTimeAsync(61_000);
  expect(await second).toEqual([]);
  expect(StagedWorker.started.map(worker => worker.terminated)).toEqual([true, false]);
  await vi.advanceTimersByTimeAsync(130_000);
  await failed;
});

test('a failed download is reported and tried again', async () => {
  const answering = globalThis.fetch;
  vi.stubGlobal('fetch', async () => new Response('', { status: 404 }));
  await expect(client.loadGeometryEngine()).rejects.toThrow('Could not load the geometry engine.');
  expect(client.loadedGeometryEngine()).toBeNull();
  expect(() => client.runGeometrySync(GeomOp.UNITE, [])).toThrow('The geometry engine is not loaded yet.');
  vi.stubGlobal('fetch', answering);
  await client.loadGeometryEngine();
  expect(client.runGeometrySync(GeomOp.UNITE, [ring(5)])).toHaveLength(1);
});
