import { UserError } from '../../../base/user-error';

/**
 * What PDF files are made of. Strings are JavaScript strings whose characters are bytes; names and commands are objects
 * of their own, one for each text, so that they compare by identity.
 */
export type PdfValue =
  null | boolean | number | string | PdfName | PdfCommand | PdfRef | PdfDict | PdfStream | PdfValue[];

/** What a lexer and a parser answer when there is nothing left. */
export const EOF = Symbol('end of data');
export type Eof = typeof EOF;

export class PdfName {
  private static readonly known = new Map<string, PdfName>();
  /** Without the slash; each character is a byte. */
  readonly name: string;

  private constructor(name: string) {
    this.name = name;
  }

  static get(name: string): PdfName {
    let found = PdfName.known.get(name);
    if (!found) PdfName.known.set(name, (found = new PdfName(name)));
    return found;
  }

  toString(): string {
    return `/${this.name}`;
  }
}

/** A keyword or an operator; also a bracket that stands where none belongs. */
export class PdfCommand {
  private static readonly known = new Map<string, PdfCommand>();
  readonly cmd: string;

  private constructor(cmd: string) {
    this.cmd = cmd;
  }

  static get(cmd: string): PdfCommand {
    let found = PdfCommand.known.get(cmd);
    if (!found) PdfCommand.known.set(cmd, (found = new PdfCommand(cmd)));
    return found;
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

/** Finds what references stand for. */
export interface PdfResolver {
  /** The object that a reference leads to, null for none; any other value is answered as it is. */
  fetch(value: PdfValue | undefined): PdfValue;
}

export class PdfDict {
  readonly map = new Map<string, PdfValue>();
  /** The document that references lead into. */
  readonly xref: PdfResolver | null;

  constructor(xref: PdfResolver | null = null) {
    this.xref = xref;
  }

  /** The value of the first key that is there, be it null. References are followed. */
  get(...keys: string[]): PdfValue | undefined {
    for (const key of keys) {
      const value = this.map.get(key);
      if (value !== undefined) return this.xref ? this.xref.fetch(value) : value;
    }
    return undefined;
  }

  /** The value as it stands. */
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

  /** A list whose references are followed. */
  array(key: string): PdfValue[] | null {
    const value = this.get(key);
    if (!Array.isArray(value)) return null;
    const { xref } = this;
    return xref ? value.map(each => xref.fetch(each)) : value;
  }

  /** A list that holds numbers only, of at least `least` of them. */
  numbers(key: string, least = 0): number[] | null {
    const values = this.array(key);
    return values && values.length >= least && values.every(each => typeof each === 'number')
      ? (values as number[])
      : null;
  }

  dict(key: string): PdfDict | null {
    const value = this.get(key);
    return value instanceof PdfDict ? value : null;
  }
}

/** Which object lies where in a stream of objects. */
export type ObjectTable = [num: number, offset: number][];

export class PdfStream {
  /** How data are unpacked; the filters put themselves here. */
  static decode: (stream: PdfStream, limit?: number) => Uint8Array = stream => stream.raw;

  readonly dict: PdfDict;
  /** As stored in the file, but decrypted. */
  raw: Uint8Array;
  /** Of a stream that holds objects, once one of them was asked for. */
  objOffsets?: ObjectTable;
  private cache: Uint8Array | null = null;

  constructor(dict: PdfDict, raw: Uint8Array) {
    this.dict = dict;
    this.raw = raw;
  }

  /** The unpacked data. What can't be unpacked throws each time. */
  get decoded(): Uint8Array {
    this.cache ??= PdfStream.decode(this);
    return this.cache;
  }

  /** The unpacked data, which end at `limit` bytes if nobody has asked for all of them before. */
  decodedUpTo(limit: number): Uint8Array {
    this.cache ??= PdfStream.decode(this, limit);
    return this.cache;
  }
}

/** The dictionary of a value that is one or has one. */
export function dictOf(value: PdfValue | undefined): PdfDict | null {
  if (value instanceof PdfStream) return value.dict;
  return value instanceof PdfDict ? value : null;
}

/** A failure that the user is told; `password` asks for one. */
export class PdfReadError extends UserError {
  override name = 'PdfReadError';
  readonly code: 'invalid' | 'password' | 'encrypted';

  constructor(message: string, code: PdfReadError['code'] = 'invalid') {
    super(message);
    this.code = code;
  }
}
