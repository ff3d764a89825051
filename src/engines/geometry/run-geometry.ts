import { compileWasm } from '../../base/compile-wasm';
import { WorkerJobs } from '../../base/worker-jobs';
import {
  countShapeAnchors,
  decodeGeomOutput,
  encodeGeomInput,
  type GeomResult,
  type GeomShape,
} from './geometry-codec';
import { GeometryEngine, TOO_MUCH } from './geometry-engine';
import type { GeometryRequest } from './geometry-worker';

/** All calls to the geometry engine go through this file. */

const DEFAULT_TOLERANCE = 0.02;
/** Jobs with more anchors run in the worker, to keep the interface responsive. */
const MOST_ANCHORS_IN_PAGE = 600;

let compiling: Promise<WebAssembly.Module> | null = null;
let loading: Promise<GeometryEngine> | null = null;
let pageEngine: GeometryEngine | null = null;

const largeJobs = new WorkerJobs<GeometryRequest, Float64Array<ArrayBuffer>>({
  start: () => new Worker(new URL('./geometry-worker.ts', import.meta.url), { type: 'module' }),
  inPage: ({ op, input, tol }) => pageEngine!.runRaw(op, input, tol),
  tooMuch: TOO_MUCH,
});

function compileGeometryModule(): Promise<WebAssembly.Module> {
  return compileWasm(new URL('./geometry.wasm', import.meta.url), 'Could not load the geometry engine.');
}

/** Returns the page's engine and loads it on the first call. After an error, the next call tries again. */
export function loadGeometryEngine(): Promise<GeometryEngine> {
  loading ??= startEngine();
  return loading;
}

async function startEngine(): Promise<GeometryEngine> {
  try {
    compiling ??= compileGeometryModule();
    pageEngine = new GeometryEngine(await compiling);
    return pageEngine;
  } catch (error) {
    compiling = null;
    loading = null;
    throw error;
  }
}

/** Returns the page's engine, or null if it isn't loaded. */
export function loadedGeometryEngine(): GeometryEngine | null {
  return pageEngine;
}

/** Sets a compiled engine, for environments that can't download it. */
export function provideGeometryModule(module: WebAssembly.Module): void {
  compiling = Promise.resolve(module);
  pageEngine = new GeometryEngine(module);
  loading = Promise.resolve(pageEngine);
}

export interface GeometryOptions {
  /** In points. */
  tol?: number;
  /** Whether to run in the worker. By default, this depends on the size of the job. */
  worker?: boolean;
}

/** Runs an operation of `GeomOp`, in the worker if the shapes are large. */
export async function runGeometry(
  op: number,
  shapes: readonly GeomShape[],
  params: readonly number[] = [],
  options: GeometryOptions = {},
): Promise<GeomResult[]> {
  const tol = options.tol ?? DEFAULT_TOLERANCE;
  const engine = await loadGeometryEngine();
  if (options.worker ?? countShapeAnchors(shapes) > MOST_ANCHORS_IN_PAGE) {
    const input = encodeGeomInput(shapes, params);
    return decodeGeomOutput(await largeJobs.run({ module: await compiling!, op, input, tol }));
  }
  return engine.run(op, shapes, params, tol);
}

/** Runs an operation synchronously. Throws if the engine isn't loaded. */
export function runGeometrySync(
  op: number,
  shapes: readonly GeomShape[],
  params: readonly number[] = [],
  tol = DEFAULT_TOLERANCE,
): GeomResult[] {
  if (!pageEngine) throw new Error('The geometry engine is not loaded yet.');
  return pageEngine.run(op, shapes, params, tol);
}
