import { answerJobs } from '../../base/answer-jobs';
import { GeometryEngine } from './geometry-engine';

/** The script of the geometry worker. */

export interface GeometryRequest {
  /** The compiled engine. It is the same in every request. */
  module: WebAssembly.Module;
  op: number;
  input: Float64Array<ArrayBuffer>;
  tol: number;
}

let engine: GeometryEngine | null = null;

answerJobs<GeometryRequest, Float64Array<ArrayBuffer>>(
  ({ module, op, input, tol }) => {
    engine ??= new GeometryEngine(module);
    return engine.runRaw(op, input, tol);
  },
  result => [result.buffer],
);
