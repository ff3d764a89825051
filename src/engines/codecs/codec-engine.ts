import { compileWasm } from '../../base/compile-wasm';
import { UserError } from '../../base/user-error';

/** The exports of the compiled module (`engine/codecs/module.as.ts`). Addresses and lengths are in bytes. */
export interface CodecEngine {
  readonly memory: WebAssembly.Memory;
  /** Allocates memory filled with zeros. */
  take(bytes: number): number;
  /** Returns where free memory starts. */
  mark(): number;
  /** Frees everything that was allocated after a mark. 0 frees all memory. */
  release(mark: number): void;
  decodeFax(
    from: number,
    bytes: number,
    k: number,
    columns: number,
    rows: number,
    flags: number,
    to: number,
    rowBytes: number,
  ): number;
  faxConsumed(): number;
  faxRows(): number;
  /**
   * Creates a white bitmap. Its record contains the width, the height, the bytes per row, and the address of
   * the first row.
   */
  newBitmap(width: number, height: number): number;
  blacken(bitmap: number, firstRow: number): void;
  compose(target: number, source: number, x: number, y: number, operator: number): void;
  /** Starts arithmetic decoding of the data between two addresses. */
  startDecoding(from: number, end: number): void;
  /** Returns how many bytes were read beyond the end of the data. */
  missingBytes(): number;
  /** Returns NaN at the end of a list. */
  decodeInteger(contexts: number): number;
  decodeSymbolId(contexts: number, bits: number): number;
  setTemplate(template: number): void;
  movePixel(bit: number, x: number, y: number): void;
  decodeGeneric(bitmap: number, contexts: number, typicalRows: boolean, skip: number): number;
  moveRefinementPixels(x1: number, y1: number, x2: number, y2: number): void;
  decodeRefinement(
    bitmap: number,
    reference: number,
    dx: number,
    dy: number,
    template: number,
    typicalRows: boolean,
    contexts: number,
  ): number;
  /**
   * Decodes a code block of JPEG 2000. `pieces` is a table with the address, end and number of passes of each
   * piece.
   */
  decodeCodeBlock(
    pieces: number,
    count: number,
    width: number,
    height: number,
    planes: number,
    style: number,
    band: number,
    shift: number,
    step: number,
    to: number,
    stride: number,
  ): void;
  prepareWavelet(longest: number): void;
  raiseResolution(
    at: number,
    stride: number,
    width: number,
    height: number,
    x: number,
    y: number,
    isWhole: boolean,
  ): void;
  mixColors(red: number, green: number, blue: number, count: number, isWhole: boolean): void;
  writeSamples(
    from: number,
    width: number,
    height: number,
    x0: number,
    y0: number,
    dx: number,
    dy: number,
    left: number,
    top: number,
    right: number,
    bottom: number,
    bits: number,
    isWhole: boolean,
    to: number,
    step: number,
    pitch: number,
  ): void;
}

export const TOO_LARGE = 'This picture is too large to be read here. Save a smaller one and try again.';

/** An instance with more memory than this (in bytes) is discarded, since its memory never shrinks. */
const MOST_MEMORY = 2 ** 28;

let compiling: Promise<void> | null = null;
let module: WebAssembly.Module | null = null;
let idle: CodecEngine | null = null;

/** Loads the codecs, which has to be done before decoding. If loading fails, the next call tries again. */
export function loadCodecEngine(): Promise<void> {
  compiling ??= compileWasm(
    new URL('./codecs.wasm', import.meta.url),
    'Could not load the decoders of scanned pictures.',
  ).then(
    compiled => {
      module = compiled;
    },
    error => {
      compiling = null;
      throw error;
    },
  );
  return compiling;
}

/** Runs `work` with an engine whose memory is free. An engine that has failed is never used again. */
export function withCodecEngine<T>(work: (engine: CodecEngine) => T): T {
  if (!module) throw new Error('The codecs are not loaded yet.');
  const engine = idle ?? (new WebAssembly.Instance(module, {}).exports as unknown as CodecEngine);
  idle = null;
  try {
    engine.release(0);
    const result = work(engine);
    if (engine.memory.buffer.byteLength <= MOST_MEMORY) idle = engine;
    return result;
  } catch (error) {
    if (!(error instanceof WebAssembly.RuntimeError)) throw error;
    throw new UserError(TOO_LARGE, { cause: error });
  }
}

/** Copies data into the engine's memory, followed by some zeros, and returns their address. */
export function putBytes(engine: CodecEngine, bytes: Uint8Array): number {
  const at = engine.take(bytes.length + 16);
  new Uint8Array(engine.memory.buffer, at, bytes.length).set(bytes);
  return at;
}
