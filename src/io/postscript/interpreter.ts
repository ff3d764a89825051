import { clamp } from '../../base/numbers';
import { runAtOnce } from '../../base/time-slices';
import type { Matrix, Rect } from '../../core/geometry/types';
import type { ColorDocument } from '../../engines/pdf/objects/color-spaces';
import { PdfLexer } from '../../engines/pdf/objects/lexer';
import { PdfParser } from '../../engines/pdf/objects/parser';
import { PdfDict } from '../../engines/pdf/objects/values';
import { PdfContentInterpreter } from '../pdf/read/content-interpreter';
import type { PdfGraphicsState } from '../pdf/read/graphics-state';
import type { NotedText } from '../pdf/read/noted-texts';
import type { ContentRun, Work } from '../pdf/read/operators';
import type { REPEAT_TAG } from '../pdf/text-marks';
import { type Frame, LoopFrame, ProcedureFrame, StoppedFrame, TextFrame } from './frames';
import { ANCHOR, PsGraphicsState, PsPath } from './graphics-state';
import {
  PsArray,
  PsDict,
  PsError,
  PsExitSignal,
  PsFile,
  PsLimitError,
  PsName,
  PsNames,
  type PsObject,
  PsOperator,
  PsQuitSignal,
  PsStopSignal,
  PsString,
  PsToken,
  type Rest,
} from './objects';
import type { LastFill } from './operators/paint-operators';
import { systemDictionary } from './operators/system-dictionary';
import { PsScanner } from './scanner';

export interface PostScriptOptions {
  /** The available font families. */
  families?: readonly string[];
  /** Maps default user space to document points. */
  base?: Matrix;
  /** The page in default user space. */
  bbox?: Rect;
  /** Contains the color profile for device colors. */
  doc?: ColorDocument;
  /** The number of pages that the file states; 0 if it doesn't. */
  pageCount?: number;
}

/** What the procedure of the current glyph has stated about it. */
export interface DrawnGlyph {
  /** In glyph space. */
  width: readonly [x: number, y: number];
  /** Whether the glyph has the color of the text. */
  isUncolored: boolean;
  /** The cache key for its pictures. */
  key?: string;
}

const MOST_OPERANDS = 100_000;
const MOST_OPERATORS = 3_000_000;
const MOST_PROCEDURES = 400;
const MOST_CALLS = 30;
/**
 * The limit for work that isn't counted as operations, such as moving bytes and elements. Real files need far
 * less, and it is reached within seconds.
 */
const MOST_WORK = 200_000_000;
/** The memory limit for all strings, arrays, decoded data, pictures and artwork of a program, in bytes. */
const MOST_MEMORY = 2 ** 30;
/** How many steps run before the interpreter yields to the page. */
const PAUSE_EVERY = 4096;

const EMPTY = new PdfDict();
const NO_PARSER = new PdfParser(new PdfLexer(new Uint8Array()));

/**
 * Runs the program of an EPS or PostScript file once. Paints with the PDF interpreter, which already supports
 * colors, gradients, pictures and text.
 */
export class PostScriptInterpreter {
  readonly os: PsObject[] = [];
  readonly ds: PsDict[];
  readonly names = new PsNames();
  readonly systemdict: PsDict;
  readonly userdict = new PsDict();
  readonly fonts = new PsDict();
  /** Paints what the program draws. */
  readonly it: PdfContentInterpreter;
  readonly base: Matrix;
  readonly bbox: Rect;
  readonly pageCount: number;
  gs: PsGraphicsState;
  gstack: PsGraphicsState[] = [];
  /** The latest fill, to which a stroke of the same path is added. */
  lastFill: LastFill | null = null;
  glyph: DrawnGlyph | null = null;
  /** The open sections of marked content; null for those that don't matter here. */
  readonly marks: (NotedText | typeof REPEAT_TAG | null)[] = [];
  /** The number of finished pages. Only the artwork of the first one is kept. */
  pages = 0;
  /** The number of empty pages before it. */
  blankPages = 0;
  /** Above 0 while nothing may be painted, for example when text is measured. */
  measuring = 0;
  /** The error that ended the program early. */
  error: unknown = null;
  random = 1;
  depth = 0;
  private readonly frames: Frame[] = [];
  /** Frames below this index wait for an operator that runs something itself. */
  private floor = 0;
  private calls = 0;
  private ops = 0;
  private work = 0;
  private memory = 0;
  private readonly program: PsFile;

  constructor(bytes: Uint8Array, options: PostScriptOptions = {}) {
    const { families, doc = { fetch: value => value ?? null, catalog: EMPTY } } = options;
    this.it = new PdfContentInterpreter(doc, { families, textMode: 'text' });
    this.base = options.base ?? [1, 0, 0, -1, 0, 792];
    this.bbox = options.bbox ?? { x: 0, y: 0, w: 612, h: 792 };
    this.pageCount = options.pageCount ?? 0;
    this.gs = this.newState();
    this.program = new PsFile(this.scan(bytes));
    this.systemdict = systemDictionary(this);
    this.ds = [this.systemdict, this.systemdict.get('globaldict') as PsDict, this.userdict];
  }

  /** Runs the program until it ends, fails or reaches a limit. Never throws. */
  *run(): Work {
    this.frames.push(new TextFrame(this.program.source, { isFile: true }));
    try {
      yield* this.runAbove(0);
    } catch (error) {
      const isQuiet = [PsQuitSignal, PsStopSignal, PsExitSignal].some(signal => error instanceof signal);
      if (!isQuiet) this.error = error;
    }
    this.it.flushText();
    this.it.out.closeAll();
    yield* this.it.text.settle(this.it.out);
  }

  /** Returns the graphics state at the start of a page. */
  newState(ctm = this.base): PsGraphicsState {
    const state = new PsGraphicsState(ctm);
    // Count more memory than needed: real programs rarely continue a saved path, but malicious ones may do it
    // all the time.
    state.path = new PsPath(anchors => this.allocate(10 * ANCHOR * anchors));
    return state;
  }

  get isSilent(): boolean {
    return this.pages > 0 || this.measuring > 0;
  }

  warn(text: string): void {
    this.it.warn(text);
  }

  scan(bytes: Uint8Array): PsScanner {
    return new PsScanner(bytes, 0, bytes.length, { names: this.names, lookup: name => this.lookup(name) });
  }

  /** The file whose text is being executed. */
  get currentfile(): PsFile {
    const frame = this.frames.findLast(each => each instanceof TextFrame && each.isFile) as TextFrame;
    return frame.scanner === this.program.source ? this.program : new PsFile(frame.scanner);
  }

  isProgram(file: PsFile): boolean {
    return file.source === this.program.source;
  }

  /** Returns the settings with which the PDF interpreter paints. */
  painting(gs: PdfGraphicsState = this.gs): ContentRun {
    return {
      it: this.it,
      gs,
      resources: EMPTY,
      parser: NO_PARSER,
      context: { base: this.base },
      saved: [],
      pendingClip: null,
      marks: [],
    };
  }

  // Operands

  push(object: PsObject): void {
    if (this.os.length >= MOST_OPERANDS) throw new PsError('stackoverflow');
    this.os.push(object);
  }

  pop(): PsObject {
    const { os } = this;
    if (!os.length) throw new PsError('stackunderflow');
    return os.pop()!;
  }

  num(): number {
    const value = this.pop();
    if (typeof value !== 'number') throw new PsError('typecheck');
    return value;
  }

  int(): number {
    return Math.trunc(this.num());
  }

  /** Pops several numbers. Returns them in the order in which they were pushed. */
  nums(count: number): number[] {
    const values = new Array<number>(count);
    for (let i = count - 1; i >= 0; i--) values[i] = this.num();
    return values;
  }

  bool(): boolean {
    const value = this.pop();
    if (typeof value !== 'boolean') throw new PsError('typecheck');
    return value;
  }

  lookup(name: string): PsObject | undefined {
    const { ds } = this;
    for (let i = ds.length - 1; i >= 0; i--) {
      const value = ds[i].map.get(name);
      if (value !== undefined) return value;
    }
    return undefined;
  }

  // Limits

  /** Counts work that isn't an operation, such as moving elements. */
  charge(amount: number): void {
    this.work += amount;
    if (this.work > MOST_WORK) throw new PsLimitError('too much work');
  }

  /** Counts memory before it is allocated. */
  allocate(bytes: number): void {
    this.memory += bytes;
    if (!(this.memory <= MOST_MEMORY)) throw new PsLimitError('too much data');
    this.charge(bytes / 16);
  }

  /** How many bytes decompressed data may still have. */
  get room(): number {
    return clamp(MOST_MEMORY - this.memory, 0, MOST_MEMORY);
  }

  // Execution

  execToken(token: PsObject): Rest {
    if (token instanceof PsName && token.exec) return this.execName(token.name);
    if (token instanceof PsOperator) return this.exec(token);
    if (!(token instanceof PsToken)) return this.push(token);
    const value = this.lookup(token.name);
    if (value === undefined) throw new PsError('undefined', token.name);
    return this.push(value);
  }

  execName(name: string): Rest {
    const value = this.lookup(name);
    if (value === undefined) throw new PsError('undefined', name);
    return this.exec(value);
  }

  exec(object: PsObject): Rest {
    if (++this.ops > MOST_OPERATORS) throw new PsLimitError('too many operations');
    if (object instanceof PsOperator) return object.fn(this);
    if (typeof object !== 'object' || object === null || !('exec' in object) || !object.exec)
      return this.push(object);
    if (object instanceof PsArray) {
      if (this.depth >= MOST_PROCEDURES) throw new PsError('execstackoverflow');
      this.depth++;
      this.frames.push(new ProcedureFrame(object.items, object.off, object.len));
    } else if (object instanceof PsName) return this.execName(object.name);
    else if (object instanceof PsString) this.enter(new TextFrame(this.scan(object.data())));
    else this.enter(new TextFrame(object.source, { isFile: true }));
    return undefined;
  }

  enter(frame: Frame): void {
    if (this.frames.length > 4 * MOST_PROCEDURES) throw new PsError('execstackoverflow');
    this.frames.push(frame);
  }

  /** Removes the innermost frame. */
  leave(): void {
    if (this.frames.pop() instanceof ProcedureFrame) this.depth--;
  }

  /** Executes an object to its end, in steps. */
  *call(object: PsObject): Work {
    if (this.calls >= MOST_CALLS) throw new PsError('execstackoverflow');
    const floor = this.frames.length;
    this.calls++;
    try {
      const work = this.exec(object);
      if (work) yield* work;
      yield* this.runAbove(floor);
    } finally {
      this.calls--;
      this.unwind(floor);
    }
  }

  /** Runs a procedure that only computes something. Removes its results from the stack and returns them. */
  compute(procedure: PsObject, ...operands: PsObject[]): PsObject[] {
    const { os } = this;
    const height = os.length;
    for (const operand of operands) this.push(operand);
    runAtOnce(this.call(procedure));
    return os.splice(Math.min(height, os.length));
  }

  exitLoop(): void {
    const loop = this.frames.findLastIndex(frame => frame instanceof LoopFrame);
    if (loop < this.floor) throw new PsExitSignal();
    this.unwind(loop);
  }

  private *runAbove(floor: number): Work {
    const outer = this.floor;
    this.floor = floor;
    try {
      while (this.frames.length > floor) {
        try {
          const work = this.advance(floor);
          if (work) yield* work;
          else if (this.frames.length > floor) yield undefined;
        } catch (error) {
          this.floor = floor;
          this.catch(error);
        }
      }
    } finally {
      this.floor = outer;
    }
  }

  /** Continues until something has to be awaited, or the page should run. */
  private advance(floor: number): Rest {
    const { frames } = this;
    for (let left = PAUSE_EVERY; left > 0 && frames.length > floor; left--) {
      const work = frames[frames.length - 1].step(this);
      if (work) return work;
    }
    return undefined;
  }

  /** Continues after the `stopped` or loop that handles an error or signal, or throws it again. */
  private catch(error: unknown): void {
    const { frames, floor } = this;
    if (error instanceof PsExitSignal) {
      const loop = frames.findLastIndex(frame => frame instanceof LoopFrame);
      if (loop < floor) throw error;
      this.unwind(loop);
      return;
    }
    const at = frames.findLastIndex(frame => frame instanceof StoppedFrame);
    if (at < floor || error instanceof PsQuitSignal || error instanceof PsLimitError) throw error;
    const { saved } = frames[at] as StoppedFrame;
    this.unwind(at);
    if (this.gstack.length > saved) this.gstack.length = saved;
    const record = this.lookup('$error');
    if (error instanceof PsError && record instanceof PsDict) {
      record.set('errorname', this.names.intern(error.psName));
      record.set('newerror', true);
    }
    this.push(true);
  }

  private unwind(length: number): void {
    while (this.frames.length > length) this.leave();
  }
}
