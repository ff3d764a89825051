import { getOrMake } from '../../../base/get-or-make';
import { UserError } from '../../../base/user-error';

/**
 * The values in PDF files. Each character of a string is a byte. Names and commands exist only once for each
 * text, so that they can be compared by identity.
 */
export type PdfValue =
  null | boolean | number | string | PdfName | PdfCommand | PdfRef | PdfDict | PdfStream | PdfValue[];

/** The lexer and parser return this at the end of the data. */
export const EOF = Symbol('end of data');
export type Eof = typeof EOF;

export class PdfName {
  private static readonly known = new Map<string, PdfName>();
  /** Without the slash. Each character is a byte. */
  readonly name: string;

  private constructor(name: string) {
    this.name = name;
  }

  static get(name: string): PdfName {
    return getOrMake(PdfName.known, name, () => new PdfName(name));
  }

  toString(): string {
    return `/${this.name}`;
  }
}

/** A keyword, an operator, or a bracket in the wrong place. */
export class PdfCommand {
  private static readonly known = new Map<string, PdfCommand>();
  readonly cmd: string;

  private constructor(cmd: string) {
    this.cmd = cmd;
  }

  static get(cmd: string): PdfCommand {
    return getOrMake(PdfCommand.known, cmd, () => new PdfCommand(cmd));
  }
}

export function isCommand(value: unknown, cmd?: string): value is PdfCommand {
  return value instanceof PdfCommand && (cmd === undefined || value.cmd === cmd);
}

export class PdfRef {
  readonly num: number;
  readonly gen: number;

  constructor(num: number, gen: number) {
    this.num = num;
    this.gen = gen;
  }

  toString(): string {
    return `${this.num} ${this.gen} R`;
  }
}

/** Resolves references. */
export interface PdfResolver {
  /** Returns the object for a reference, or null if there is none. Returns other values as they are. */
  fetch(value: PdfValue | undefined): PdfValue;
}

export class PdfDict {
  readonly map = new Map<string, PdfValue>();
  /** Resolves the references in this dictionary. */
  readonly xref: PdfResolver | null;

  constructor(xref: PdfResolver | null = null) {
    this.xref = xref;
  }

  /** Returns the value of the first key that exists, even if it is null. Resolves references. */
  get(...keys: string[]): PdfValue | undefined {
    for (const key of keys) {
      const value = this.map.get(key);
      if (value !== undefined) return this.xref ? this.xref.fetch(value) : value;
    }
    return undefined;
  }

  /** Returns a value without resolving references. */
  getRaw(key: string): PdfValue | undefined {
    return this.map.get(key);
  }

  has(key: string): boolean {
    return this.map.has(key);
  }

  set(key: string, value: PdfValue): void {
    this.map.set(key, value);
  }

  keys(): string[] {
    return [...this.map.keys()];
  }

  num(key: string, missing = 0): number {
    const value = this.get(key);
    return typeof value === 'number' ? value : missing;
  }

  name(key: string): string | null;
  name(key: string, missing: string): string;
  name(key: string, missing: string | null = null): string | null {
    const value = this.get(key);
    return value instanceof PdfName ? value.name : missing;
  }

  /** Returns a list with all references resolved. */
  array(key: string): PdfValue[] | null {
    const value = this.get(key);
    if (!Array.isArray(value)) return null;
    const { xref } = this;
    return xref ? value.map(each => xref.fetch(each)) : value;
  }

  /** Returns a list of at least `least` numbers; null if there is none or it has other values. */
  numbers(key: string, least = 0): number[] | null {
    const values = this.array(key);
    return values && values.length >= least && values.every(each => typeof each === 'number') ? values : null;
  }

  dict(key: string): PdfDict | null {
    const value = this.get(key);
    return value instanceof PdfDict ? value : null;
  }
}

/** The numbers of the objects in an object stream, and their offsets. */
export type ObjectTable = [num: number, offset: number][];

export class PdfStream {
  /** Decodes a stream. The module with the filters replaces this function. */
  static decode: (stream: PdfStream, limit?: number) => Uint8Array = stream => stream.raw;

  readonly dict: PdfDict;
  /** As stored in the file, but decrypted. */
  raw: Uint8Array;
  /** The objects in an object stream. Set when one of them is first requested. */
  objOffsets?: ObjectTable;
  private cache: Uint8Array | null = null;

  constructor(dict: PdfDict, raw: Uint8Array) {
    this.dict = dict;
    this.raw = raw;
  }

  /** The decoded data. Throws each time if they can't be decoded. */
  get decoded(): Uint8Array {
    this.cache ??= PdfStream.decode(this);
    return this.cache;
  }

  /** Returns the decoded data, up to `limit` bytes unless all of them were requested before. */
  decodedUpTo(limit: number): Uint8Array {
    this.cache ??= PdfStream.decode(this, limit);
    return this.cache;
  }
}

/** Returns a value as a dictionary, or the dictionary of a stream; null for other values. */
export function dictOf(value: PdfValue | undefined): PdfDict | null {
  if (value instanceof PdfStream) return value.dict;
  return value instanceof PdfDict ? value : null;
}

/** An error that is shown to the user. With the code `password`, the file needs one. */
export class PdfReadError extends UserError {
  override name = 'PdfReadError';
  readonly code: 'invalid' | 'password' | 'encrypted';

  constructor(message: string, code: PdfReadError['code'] = 'invalid') {
    super(message);
    this.code = code;
  }
}
