/*
 * Runs geometry operations outside the page's thread. The `init` message must come first, because
 * it creates the engine; each `run` message is then answered under its own id, with a result or an
 * error text.
 */
import { GeometryEngine } from './geometry-engine';

/** The script of the geometry worker: it gets the compiled module first, then one job after another. */

export type GeometryRequest =
  | { type: 'init'; module: WebAssembly.Module }
  | { type: 'run'; id: number; op: number; input: Float64Array<ArrayBuffer>; tol: number };

export type GeometryReply = { id: number; result: Float64Array<ArrayBuffer> } | { id: number; error: string };

let engine: GeometryEngine | null = null;

const post = (reply: GeometryReply, transfer: Transferable[] = []) => self.postMessage(reply, { transfer });

self.addEventListener('message', ({ data }: MessageEvent<GeometryRequest>) => {
  if (data.type === 'init') {
    engine = new GeometryEngine(data.module);
    return;
  }
  try {
    if (!engine) throw new Error('The geometry engine is not ready.');
    const result = engine.runRaw(data.op, data.input, data.tol);
    // Transferring the buffer avoids a copy but detaches it here, so `result` can't be used
    // afterwards.
    post({ id: data.id, result }, [result.buffer]);
  } catch (error) {
    post({ id: data.id, error: (error as Error)?.message || String(error) });
  }
});
