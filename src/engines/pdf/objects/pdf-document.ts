import { type Decryptor, isSupportedEncryption, standardSecurityHandler } from './decryptor';
import { PdfLexer } from './lexer';
import { PdfParser } from './parser';
import { collectPages, type PdfPage } from './pdf-page';
import { type ObjectScan, scanObjects } from './scan-objects';
import { decodeTextString, pdfHeaderOffset } from './text-strings';
import {
  EOF,
  isCommand,
  type ObjectTable,
  PdfDict,
  PdfReadError,
  PdfRef,
  type PdfResolver,
  PdfStream,
  type PdfValue,
} from './values';
import { readXref, type XrefEntry } from './xref-sections';

/** An open PDF file. Each object is read when it is first requested. */
export class PdfDocument implements PdfResolver {
  /** The file from its header on, to which all offsets are relative. */
  private readonly bytes: Uint8Array;
  readonly entries = new Map<number, XrefEntry>();
  private readonly cache = new Map<number, PdfValue>();
  private trailer: PdfDict | null = null;
  private decryptObject: Decryptor | null = null;
  /** Whether the file is damaged, so that objects had to be searched for or are lost. */
  repaired = false;
  readonly catalog: PdfDict;
  readonly pages: PdfPage[];
  private encryptRef: PdfValue | undefined;
  private scanned: Map<number, number> | null = null;

  /** Throws a `PdfReadError` with the reason if the file can't be opened. */
  constructor(bytes: Uint8Array, { password = '' }: { password?: string } = {}) {
    const start = pdfHeaderOffset(bytes);
    if (start < 0) throw new PdfReadError('This is not a PDF file.');
    this.bytes = bytes.subarray(start);
    try {
      this.trailer = readXref(this.bytes, this, (num, entry) => {
        if (!this.entries.has(num)) this.entries.set(num, entry);
      });
    } catch {
      this.entries.clear();
    }
    // In most protected files, the catalog is encrypted, too.
    if (this.trailer) this.unlock(this.trailer, password);
    if (!this.catalogOk()) this.reconstruct(password);
    const catalog = this.trailer?.get('Root');
    if (!(catalog instanceof PdfDict)) throw new PdfReadError('The PDF has no document catalog.');
    this.catalog = catalog;
    const pages = collectPages(this, catalog.get('Pages'));
    this.pages = pages.length ? pages : this.loosePages();
    if (!this.pages.length) throw new PdfReadError('The PDF has no pages.');
  }

  get title(): string {
    return this.about('Title');
  }

  /** Returns an entry of the document information, such as the `Author`; empty if there is none. */
  about(key: 'Title' | 'Author' | 'Subject' | 'Keywords'): string {
    return decodeTextString(this.trailer?.dict('Info')?.get(key));
  }

  fetch(value: PdfValue | undefined): PdfValue {
    if (!(value instanceof PdfRef)) return value ?? null;
    const { num } = value;
    const known = this.cache.get(num);
    if (known !== undefined) return known;
    // An object that refers to itself while it is read gets null.
    this.cache.set(num, null);
    let found: PdfValue = null;
    try {
      found = this.read(num);
    } catch {
      // The object is in a damaged object stream. Continue without it, and let the import warn about it.
      this.repaired = true;
    }
    this.cache.set(num, found);
    return found;
  }

  private read(num: number): PdfValue {
    const entry = this.entries.get(num);
    if (entry?.type === 'n') return this.readObject(num, entry.offset);
    return entry?.type === 'c' ? this.readCompressed(entry.stm, entry.index, num) : null;
  }

  private readObject(num: number, offset: number): PdfValue {
    const parser = new PdfParser(new PdfLexer(this.bytes, offset), this);
    const [found, gen, word] = [parser.token(), parser.token(), parser.token()];
    if (found !== num || typeof gen !== 'number' || !isCommand(word, 'obj')) {
      this.scanned ??= scanObjects(this.bytes, null).offsets;
      const other = this.scanned.get(num);
      return other === undefined || other === offset ? null : this.readObject(num, other);
    }
    const value = parser.getObj();
    if (value === EOF) return null;
    const isKey = this.encryptRef instanceof PdfRef && this.encryptRef.num === num;
    return this.decryptObject && !isKey ? this.decryptObject(value, num, gen) : value;
  }

  private readCompressed(stm: number, index: number, num: number): PdfValue {
    const stream = this.fetch(new PdfRef(stm, 0));
    if (!(stream instanceof PdfStream)) return null;
    const table = this.objStmOffsets(stream);
    const place = table[index]?.[0] === num ? table[index] : table.find(each => each[0] === num);
    if (!place) return null;
    const lexer = new PdfLexer(stream.decoded, stream.dict.num('First') + place[1]);
    const value = new PdfParser(lexer, this, { allowStreams: false }).getObj();
    return value === EOF ? null : value;
  }

  private objStmOffsets(stream: PdfStream): ObjectTable {
    if (stream.objOffsets) return stream.objOffsets;
    const table: ObjectTable = [];
    const lexer = new PdfLexer(stream.decoded);
    const count = stream.dict.num('N');
    while (table.length < count) {
      const [num, offset] = [lexer.next(), lexer.next()];
      if (typeof num !== 'number' || typeof offset !== 'number') break;
      table.push([num, offset]);
    }
    stream.objOffsets = table;
    return table;
  }

  private catalogOk(): boolean {
    return !!this.trailer?.dict('Root')?.dict('Pages');
  }

  /** Prepares the decryption of a protected file. Throws if the password is wrong. */
  private unlock(trailer: PdfDict, password: string): void {
    const dict = trailer.get('Encrypt');
    if (this.decryptObject || dict === undefined || dict === null) return;
    this.encryptRef = trailer.getRaw('Encrypt');
    const id = trailer.array('ID')?.[0];
    const decryptor =
      dict instanceof PdfDict && standardSecurityHandler(dict, typeof id === 'string' ? id : '', password);
    if (!decryptor) {
      if (!(dict instanceof PdfDict && isSupportedEncryption(dict)))
        throw new PdfReadError(
          'This PDF is protected with an encryption method that cannot be opened here.',
          'encrypted',
        );
      const message = password ? 'The password is not correct.' : 'This PDF needs a password to open.';
      throw new PdfReadError(message, 'password');
    }
    this.decryptObject = decryptor;
    // Objects that were read before aren't decrypted.
    this.cache.clear();
  }

  /** Searches the file for its objects if its cross-reference is unusable. */
  private reconstruct(password: string): void {
    this.repaired = true;
    this.entries.clear();
    this.cache.clear();
    const scan = scanObjects(this.bytes, this);
    this.scanned = scan.offsets;
    for (const [num, offset] of scan.offsets) this.entries.set(num, { type: 'n', offset });
    const candidates = [...scan.trailers.toReversed(), ...this.xrefDicts(scan)];
    for (const trailer of candidates) this.unlock(trailer, password);
    this.findCompressed(scan.offsets);
    this.trailer =
      candidates.find(trailer => trailer.get('Root') instanceof PdfDict) ?? this.trailerOfCatalog();
    if (!this.trailer) throw new PdfReadError('The PDF is damaged and could not be read.');
  }

  /** Returns the pages of a file with a damaged page tree, in file order. */
  private loosePages(): PdfPage[] {
    this.repaired = true;
    const nodes = Array.from(this.entries.keys(), num => this.fetch(new PdfRef(num, 0)));
    return collectPages(
      this,
      nodes.filter(node => node instanceof PdfDict && node.name('Type') === 'Page'),
    );
  }

  private *xrefDicts({ xrefStreams }: ObjectScan): Generator<PdfDict> {
    for (const num of xrefStreams.toReversed()) {
      const stream = this.fetch(new PdfRef(num, 0));
      if (stream instanceof PdfStream) yield stream.dict;
    }
  }

  /**
   * Adds the objects in object streams. If an object exists several times, the last one in the file is the
   * newest.
   */
  private findCompressed(offsets: ReadonlyMap<number, number>): void {
    const places = new Map(offsets);
    for (const [stm, offset] of [...offsets].sort((a, b) => a[1] - b[1])) {
      const stream = this.fetch(new PdfRef(stm, 0));
      if (!(stream instanceof PdfStream) || stream.dict.name('Type') !== 'ObjStm') continue;
      let table: ObjectTable = [];
      try {
        table = this.objStmOffsets(stream);
      } catch {
        // Its objects are lost.
      }
      for (const [index, [num]] of table.entries()) {
        if ((places.get(num) ?? -1) > offset || num === stm) continue;
        places.set(num, offset);
        this.entries.set(num, { type: 'c', stm, index });
        this.cache.delete(num);
      }
    }
  }

  private trailerOfCatalog(): PdfDict | null {
    for (const num of this.entries.keys()) {
      const value = this.fetch(new PdfRef(num, 0));
      if (!(value instanceof PdfDict) || value.name('Type') !== 'Catalog') continue;
      const trailer = new PdfDict(this);
      trailer.set('Root', new PdfRef(num, 0));
      return trailer;
    }
    return null;
  }
}
