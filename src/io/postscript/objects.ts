import { getOrMake } from '../../base/get-or-make';
import { byteText, textBytes } from '../../engines/pdf/objects/lexer';
import type { Work } from '../pdf/read/operators';
import type { PostScriptInterpreter } from './interpreter';
import type { PsScanner } from './scanner';

/** The objects of PostScript programs. Numbers, booleans and null are plain values. */
export type PsObject =
  | number
  | boolean
  | null
  | PsName
  | PsString
  | PsArray
  | PsDict
  | PsOperator
  | PsMark
  | PsFile
  | PsToken
  | PsRecord;

export class PsName {
  readonly name: string;
  /** Whether the name is replaced with its value when it is executed. */
  readonly exec: boolean;

  constructor(name: string, exec = false) {
    this.name = name;
    this.exec = exec;
  }
}

/**
 * The names of a program, each created only once. They are freed with the program, so that malicious ones
 * can't fill the memory.
 */
export class PsNames {
  private readonly literal = new Map<string, PsName>();
  private readonly executable = new Map<string, PsName>();

  intern(text: string, exec = false): PsName {
    const names = exec ? this.executable : this.literal;
    return getOrMake(names, text, () => new PsName(text, exec));
  }
}

/** A range of bytes. Other strings may share these bytes, and then see changes. */
export class PsString {
  readonly bytes: Uint8Array;
  readonly off: number;
  readonly len: number;
  readonly exec: boolean;

  constructor(bytes: Uint8Array, off = 0, len = bytes.length - off, exec = false) {
    this.bytes = bytes;
    this.off = off;
    this.len = len;
    this.exec = exec;
  }

  static from(text: string): PsString {
    return new PsString(textBytes(text));
  }

  get(i: number): number {
    return this.bytes[this.off + i];
  }

  set(i: number, value: number): void {
    this.bytes[this.off + i] = value;
  }

  part(from: number, length: number): PsString {
    return new PsString(this.bytes, this.off + from, length);
  }

  data(): Uint8Array {
    return this.bytes.subarray(this.off, this.off + this.len);
  }

  /** Returns the string with one character for each byte. */
  text(): string {
    return byteText(this.bytes, this.off, this.off + this.len);
  }
}

/** A range of an array. Procedures are executable arrays. */
export class PsArray {
  readonly items: PsObject[];
  readonly off: number;
  readonly len: number;
  readonly exec: boolean;

  constructor(items: PsObject[], exec = false, off = 0, len = items.length - off) {
    this.items = items;
    this.exec = exec;
    this.off = off;
    this.len = len;
  }

  get(i: number): PsObject {
    return this.items[this.off + i];
  }

  set(i: number, value: PsObject): void {
    this.items[this.off + i] = value;
  }

  part(from: number, length: number): PsArray {
    return new PsArray(this.items, this.exec, this.off + from, length);
  }

  /** Returns the elements. Don't change the result, which may be the array itself. */
  list(): readonly PsObject[] {
    const { items, off, len } = this;
    return len === items.length ? items : items.slice(off, off + len);
  }
}

/**
 * The key of an entry. Names and strings with the same text are equal; other objects are compared by
 * identity.
 */
export type PsKey = string | number | boolean | null | object;

/** The maximum length of a key. Real ones are much shorter. */
const LONGEST_KEY = 65_535;

export class PsDict {
  readonly map: Map<PsKey, PsObject>;

  constructor(entries: Iterable<readonly [PsKey, PsObject]> = []) {
    this.map = new Map(entries);
  }

  static key(object: PsObject): PsKey {
    if (object instanceof PsName) return object.name;
    if (!(object instanceof PsString)) return object;
    if (object.len > LONGEST_KEY) throw new PsError('limitcheck', 'name');
    return object.text();
  }

  get(key: PsObject | string): PsObject | undefined {
    return this.map.get(typeof key === 'string' ? key : PsDict.key(key));
  }

  set(key: PsObject | string, value: PsObject): void {
    this.map.set(typeof key === 'string' ? key : PsDict.key(key), value);
  }
}

/** Returns the object for a key. */
export function psKeyObject(key: PsKey): PsObject {
  return typeof key === 'string' ? new PsName(key) : (key as PsObject);
}

/** The work that remains after a step, if any. */
// biome-ignore lint/suspicious/noConfusingVoidType: most steps end without an answer.
export type Rest = Work | void;

/** Executes an operator, at once or in steps. */
export type PsAction = (ps: PostScriptInterpreter) => Rest;
export type PsOperators = Readonly<Record<string, PsAction>>;

export class PsOperator {
  readonly name: string;
  readonly fn: PsAction;

  constructor(name: string, fn: PsAction) {
    this.name = name;
    this.fn = fn;
  }
}

/** Marks the start of an array or dictionary on the stack. */
export class PsMark {}
export const MARK = new PsMark();

/** A name that should have been replaced with its value immediately, but had none yet. */
export class PsToken {
  readonly name: string;

  constructor(name: string) {
    this.name = name;
  }
}

/** An object that programs can only keep and return: a saved state, or the identity of a font. */
export class PsRecord<T = unknown> {
  readonly type: 'savetype' | 'gstatetype' | 'fonttype';
  value: T;

  constructor(type: PsRecord['type'], value: T) {
    this.type = type;
    this.value = value;
  }
}

/** Bytes that are read from start to end. They may be decoded only when the first one is read. */
export class PsFile {
  readonly exec: boolean;
  /** Whether this is the data of a JPEG picture. */
  readonly jpeg: boolean;
  private made: PsScanner | (() => PsScanner);

  constructor(source: PsScanner | (() => PsScanner), { exec = false, jpeg = false } = {}) {
    this.made = source;
    this.exec = exec;
    this.jpeg = jpeg;
  }

  get source(): PsScanner {
    if (typeof this.made === 'function') this.made = this.made();
    return this.made;
  }

  /** Returns the next byte; -1 at the end. */
  read(): number {
    const { source } = this;
    return source.pos < source.end ? source.bytes[source.pos++] : -1;
  }

  /** Reads all remaining bytes. */
  rest(): Uint8Array {
    const { source } = this;
    const bytes = source.bytes.subarray(source.pos, source.end);
    source.pos = source.end;
    return bytes;
  }
}

/** Returns the object with its executable flag changed. */
export function withExecFlag(object: PsObject, exec: boolean): PsObject {
  if (object instanceof PsName) return new PsName(object.name, exec);
  if (object instanceof PsArray) return new PsArray(object.items, exec, object.off, object.len);
  if (object instanceof PsString) return new PsString(object.bytes, object.off, object.len, exec);
  // Open the source later, since reading it now would take the data from other readers.
  if (object instanceof PsFile) return new PsFile(() => object.source, { exec, jpeg: object.jpeg });
  return object;
}

/** An error that has a name in PostScript. */
export class PsError extends Error {
  readonly psName: string;

  constructor(psName: string, detail = '') {
    super(detail ? `${psName} in ${detail}` : psName);
    this.psName = psName;
  }
}

/** The program has reached its limit of work or memory. It can't continue after this error. */
export class PsLimitError extends PsError {
  constructor(detail: string) {
    super('limitcheck', detail);
  }
}

/** Leaves the innermost loop. */
export class PsExitSignal extends Error {}
/** Returns to the innermost `stopped`. */
export class PsStopSignal extends Error {}
/** Ends the program. */
export class PsQuitSignal extends Error {}
