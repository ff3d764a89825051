import { byteText, textBytes } from '../../engines/pdf/objects/lexer';
import type { Work } from '../pdf/read/operators';
import type { PostScriptInterpreter } from './interpreter';
import type { PsScanner } from './scanner';

/** What PostScript programs work with. Numbers, truth values and null stand for themselves. */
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
  /** Whether it stands for its value. */
  readonly exec: boolean;

  constructor(name: string, exec = false) {
    this.name = name;
    this.exec = exec;
  }
}

/** The names of one program, each made once. They go with the program, so that hostile ones don't stay for ever. */
export class PsNames {
  private readonly literal = new Map<string, PsName>();
  private readonly executable = new Map<string, PsName>();

  intern(text: string, exec = false): PsName {
    const names = exec ? this.executable : this.literal;
    let name = names.get(text);
    if (!name) names.set(text, (name = new PsName(text, exec)));
    return name;
  }
}

/** A part of some bytes. Others may have parts of the same, and see what is written here. */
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

  /** With a character for each byte. */
  text(): string {
    return byteText(this.bytes, this.off, this.off + this.len);
  }
}

/** A part of a list. Procedures are executable ones. */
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

  /** Not to be changed: it may be the list itself. */
  list(): readonly PsObject[] {
    const { items, off, len } = this;
    return len === items.length ? items : items.slice(off, off + len);
  }
}

/** Names and strings are the same key where they have the same text; objects are keys by identity. */
export type PsKey = string | number | boolean | null | object;

/** Characters of a key; real ones have far less. */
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

/** The object that a key was made of. */
export function psKeyObject(key: PsKey): PsObject {
  return typeof key === 'string' ? new PsName(key) : (key as PsObject);
}

/** What is left to do after a step, if anything. */
// biome-ignore lint/suspicious/noConfusingVoidType: most steps end without an answer.
export type Rest = Work | void;

/** Does something to the stacks, at once or in steps. */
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

/** Where a list or dictionary begins on the stack. */
export class PsMark {}
export const MARK = new PsMark();

/** A name whose value is to be used at once, which had none when it was read. */
export class PsToken {
  readonly name: string;

  constructor(name: string) {
    this.name = name;
  }
}

/** What programs only keep and hand back: saved states, and the identities of fonts. */
export class PsRecord<T = unknown> {
  readonly type: 'savetype' | 'gstatetype' | 'fonttype';
  value: T;

  constructor(type: PsRecord['type'], value: T) {
    this.type = type;
    this.value = value;
  }
}

/** Bytes that are read one after the other. What they are may take work, which is done when somebody reads. */
export class PsFile {
  readonly exec: boolean;
  /** Whether these are the data of a JPEG picture. */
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

  /** The next byte; -1 at the end. */
  read(): number {
    const { source } = this;
    return source.pos < source.end ? source.bytes[source.pos++] : -1;
  }

  /** All that is left, which is then read. */
  rest(): Uint8Array {
    const { source } = this;
    const bytes = source.bytes.subarray(source.pos, source.end);
    source.pos = source.end;
    return bytes;
  }
}

/** The same object, executable or not. */
export function withExecFlag(object: PsObject, exec: boolean): PsObject {
  if (object instanceof PsName) return new PsName(object.name, exec);
  if (object instanceof PsArray) return new PsArray(object.items, exec, object.off, object.len);
  if (object instanceof PsString) return new PsString(object.bytes, object.off, object.len, exec);
  // What is read now would be missing to whoever reads it later.
  if (object instanceof PsFile) return new PsFile(() => object.source, { exec, jpeg: object.jpeg });
  return object;
}

/** A failure that the language knows by its name. */
export class PsError extends Error {
  readonly psName: string;

  constructor(psName: string, detail = '') {
    super(detail ? `${psName} in ${detail}` : psName);
    this.psName = psName;
  }
}

/** More work or memory than any program may take. Programs can't go on after it. */
export class PsLimitError extends PsError {
  constructor(detail: string) {
    super('limitcheck', detail);
  }
}

/** Leaves the innermost loop. */
export class PsExitSignal extends Error {}
/** Goes back to where failures are caught. */
export class PsStopSignal extends Error {}
/** Ends the program. */
export class PsQuitSignal extends Error {}
