import { UserError } from '../../base/user-error';
import { decodeGeomOutput, encodeGeomInput, type GeomResult, type GeomShape } from './geometry-codec';

/** Exports of the compiled module. Pointers are in bytes, lengths in 64-bit floats. */
interface EngineExports {
  memory: WebAssembly.Memory;
  geom_alloc(n: number): number;
  geom_run(op: number, ptr: number, n: number, tolerance: number): number;
  geom_out_ptr(): number;
  geom_out_len(): number;
  geom_free(ptr: number, n: number): void;
}

/**
 * Error message for inputs that are too complex, such as patterns that intersect themselves millions of
 * times.
 */
export const TOO_MUCH = 'The geometry engine could not process these shapes.';

/** Instances that have grown beyond this many bytes are replaced, since WebAssembly memory never shrinks. */
const MOST_MEMORY = 2 ** 28;

/** An instance of the compiled module with its own memory. The page and the worker have one each. */
export class GeometryEngine {
  private readonly module: WebAssembly.Module;
  private exports: EngineExports;

  constructor(module: WebAssembly.Module) {
    this.module = module;
    this.exports = this.instantiate();
  }

  run(op: number, shapes: readonly GeomShape[], params: readonly number[], tol: number): GeomResult[] {
    return decodeGeomOutput(this.runRaw(op, encodeGeomInput(shapes, params), tol));
  }

  /**
   * Runs an operation on packed shapes. Replaces the instance after any error, since its state is unknown
   * then.
   */
  runRaw(op: number, input: Float64Array, tol: number): Float64Array<ArrayBuffer> {
    try {
      const engine = this.exports;
      const n = input.length;
      const ptr = engine.geom_alloc(n);
      new Float64Array(engine.memory.buffer, ptr, n).set(input);
      const status = engine.geom_run(op, ptr, n, tol);
      if (status) throw new UserError('The geometry engine rejected the input.');
      const output = new Float64Array(
        engine.memory.buffer,
        engine.geom_out_ptr(),
        engine.geom_out_len(),
      ).slice();
      engine.geom_free(ptr, n);
      if (engine.memory.buffer.byteLength > MOST_MEMORY) this.exports = this.instantiate();
      return output;
    } catch (error) {
      this.exports = this.instantiate();
      if (!(error instanceof WebAssembly.RuntimeError)) throw error;
      throw new UserError(TOO_MUCH, { cause: error });
    }
  }

  private instantiate(): EngineExports {
    return new WebAssembly.Instance(this.module, {}).exports as unknown as EngineExports;
  }
}
