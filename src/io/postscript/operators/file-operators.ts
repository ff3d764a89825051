/*
 * Lets programs read from files, filter data and run encrypted font code. A file wraps a scanner
 * with a position and an end, and reading moves that position, so files that share a source also
 * share how far it has been read. This matters for data that sits inside the program itself: each
 * operator has to leave the source exactly where execution goes on. Read operators push what they
 * got and then a boolean that tells whether the request was met.
 */
import { decryptFont } from '../../../engines/pdf/fonts/type1';
import { findText } from '../../../engines/pdf/objects/lexer';
import { dataSource, decodeFilter } from '../filters';
import { TextFrame } from '../frames';
import type { PostScriptInterpreter } from '../interpreter';
import { PsDict, PsError, PsFile, PsName, type PsObject, type PsOperators, PsString } from '../objects';
import type { PsScanner } from '../scanner';

function takeFile(ps: PostScriptInterpreter, operator: string): PsFile {
  const file = ps.pop();
  if (!(file instanceof PsFile)) throw new PsError('typecheck', operator);
  return file;
}

function takeString(ps: PostScriptInterpreter, operator: string): PsString {
  const string = ps.pop();
  if (!(string instanceof PsString)) throw new PsError('typecheck', operator);
  return string;
}

/**
 * Setting bit 0x20 folds upper case into lower case: 'A' is 0x41, becomes 0x61 and gives 10. Other
 * bytes give -1.
 */
const hexDigit = (byte: number) => {
  if (byte >= 0x30 && byte <= 0x39) return byte - 0x30;
  const letter = byte | 0x20;
  return letter >= 0x61 && letter <= 0x66 ? letter - 0x57 : -1;
};

function readHexString(ps: PostScriptInterpreter): void {
  const string = takeString(ps, 'readhexstring');
  const file = takeFile(ps, 'readhexstring');
  ps.charge(string.len / 4);
  let count = 0;
  let high = -1;
  while (count < string.len) {
    const byte = file.read();
    if (byte < 0) break;
    const digit = hexDigit(byte);
    // Bytes that aren't hexadecimal digits, such as line breaks, are skipped, so '4 1' still gives
    // the single byte 0x41.
    if (digit < 0) continue;
    if (high < 0) high = digit;
    else {
      string.set(count++, high * 16 + digit);
      high = -1;
    }
  }
  ps.push(string.part(0, count));
  ps.push(count === string.len);
}

function readString(ps: PostScriptInterpreter): void {
  const string = takeString(ps, 'readstring');
  const { source } = takeFile(ps, 'readstring');
  // Takes the bytes as they are, limited by both the string and the end of the data. The result is
  // shorter than the string just when the data runs out, and then the boolean is false.
  const found = source.bytes.subarray(source.pos, Math.min(source.end, source.pos + string.len));
  ps.charge(found.length / 16);
  source.pos += found.length;
  // The string may be a part of a longer one, so the bytes go to its own offset in the shared
  // buffer.
  string.bytes.set(found, string.off);
  ps.push(string.part(0, found.length));
  ps.push(found.length === string.len);
}

function readLine(ps: PostScriptInterpreter): void {
  const string = takeString(ps, 'readline');
  const file = takeFile(ps, 'readline');
  const { source } = file;
  let count = 0;
  let byte = file.read();
  // Characters that don't fit are read but dropped, so that the next call starts at a new line.
  for (; byte >= 0 && byte !== 10 && byte !== 13; byte = file.read())
    if (count < string.len) string.set(count++, byte);
  // A carriage return with a line feed after it is one line end. Without this step, the next call
  // would return an empty line.
  if (byte === 13 && source.pos < source.end && source.bytes[source.pos] === 10) source.pos++;
  ps.charge(count / 4);
  ps.push(string.part(0, count));
  ps.push(byte >= 0);
}

function filter(ps: PostScriptInterpreter): void {
  const given = ps.pop();
  const name = given instanceof PsName ? given.name : '';
  // This filter takes other operands than the rest, so it has to branch off before anything else
  // is popped.
  if (name === 'SubFileDecode') {
    ps.push(subFile(ps));
    return;
  }
  const top = ps.pop();
  const params = top instanceof PsDict ? top : null;
  const from = params ? ps.pop() : top;
  if (name === 'ReusableStreamDecode') {
    const source = dataSource(ps, from);
    // Reads the data at once and copies it, so the file can be repositioned without touching the
    // source, which is left at its end.
    const bytes = source.bytes.slice(source.pos, source.end);
    ps.allocate(bytes.length);
    source.pos = source.end;
    ps.push(new PsFile(ps.scan(bytes)));
    return;
  }
  // Decoding waits until the file is first used, so the source isn't moved before that. The jpeg
  // flag lets the image operators pass the data on still encoded.
  const open = () => ps.scan(decodeFilter(ps, name, dataSource(ps, from), params));
  ps.push(new PsFile(open, { jpeg: name === 'DCTDecode' }));
}

/** Returns a part of a source as a file: up to a marker or, if that is empty, a number of bytes. */
function subFile(ps: PostScriptInterpreter): PsFile {
  const top = ps.pop();
  const params = top instanceof PsDict ? top : null;
  // Without a dictionary, the marker is on top and the count beneath it. The source lies below in
  // both cases.
  const marker = params ? params.get('EODString') : top;
  const given = params ? params.get('EODCount') : ps.pop();
  const from = ps.pop();
  const text = marker instanceof PsString ? marker.text() : '';
  const count = typeof given === 'number' ? Math.max(0, Math.trunc(given)) : 0;
  return new PsFile(() => partOf(ps, dataSource(ps, from), text, count));
}

function partOf(ps: PostScriptInterpreter, source: PsScanner, marker: string, count: number): PsScanner {
  const { bytes, pos, end } = source;
  if (!marker) {
    // With no marker, a count of zero means the rest of the source.
    source.pos = Math.min(end, count ? pos + count : end);
    return ps.scan(bytes.subarray(pos, source.pos));
  }
  // Counted markers belong to the data. A marker without a count only ends them.
  let at = pos;
  // With the marker '%%' and the data 'a%%b%%c', a count of 2 gives 'a%%b%%' and leaves the source
  // at 'c'. A count of 0 gives 'a' and leaves it at 'b'.
  for (let i = 0; i < Math.max(1, count) && at < end; i++) {
    const found = findText(bytes, marker, at, end);
    at = found < 0 ? end : found + marker.length;
  }
  source.pos = at;
  // Looks for the marker again right before the end, since data that ran out without one must not
  // lose its last bytes.
  const isMarked = !count && findText(bytes, marker, Math.max(pos, at - marker.length), at) >= 0;
  return ps.scan(bytes.subarray(pos, isMarked ? at - marker.length : at));
}

const SPACES = new Set([9, 10, 13, 32]);

/** Executes an encrypted part of the program, as used by fonts. */
function runSecret(ps: PostScriptInterpreter): void {
  const file: PsObject = ps.pop();
  const source = dataSource(ps, file);
  const { bytes, end } = source;
  while (source.pos < end && SPACES.has(bytes[source.pos])) source.pos++;
  const start = source.pos;
  // In every font, zeros and this word follow the encrypted part.
  const mark = findText(bytes, 'cleartomark', start, end);
  const secret = bytes.subarray(start, mark < 0 ? end : mark);
  ps.allocate(2 * secret.length);
  const clear = decryptFont(secret);
  // Decryption drops four leading bytes. Binary data of 1004 bytes thus gives 1000, while the same
  // length in hexadecimal digits gives about half.
  const isBinary = clear.length + 4 === secret.length;
  const scanner = ps.scan(clear);
  ps.ds.push(ps.systemdict);
  const ended = () => {
    // The scanner tells how much clear text was used, and the four dropped bytes are added to get
    // the encrypted length. For hexadecimal data this is doubled and counted in digits, passing
    // over white space, so after 10 clear bytes the source moves past 28 digits.
    let left = scanner.pos + 4;
    if (isBinary) source.pos = start + left;
    else
      for (left *= 2, source.pos = start; left > 0 && source.pos < end; source.pos++)
        if (hexDigit(bytes[source.pos]) >= 0) left--;
    // The program may have removed systemdict itself, so it is popped just when it is still on
    // top, and the lowest three dictionaries stay.
    if (ps.ds.length > 3 && ps.ds.at(-1) === ps.systemdict) ps.ds.pop();
  };
  ps.enter(new TextFrame(scanner, { isFile: true, ended }));
}

export const FILE_OPERATORS: PsOperators = {
  currentfile: ps => ps.push(ps.currentfile),
  file(ps) {
    ps.pop();
    ps.pop();
    // Programs can't open files by name, so this fails whatever the operands are.
    throw new PsError('invalidfileaccess', 'file');
  },
  closefile(ps) {
    const file = ps.pop();
    // This also opens an unread file, which moves the file beneath it to the end of the data.
    if (file instanceof PsFile && !ps.isProgram(file)) file.source.end = file.source.pos;
  },
  flushfile(ps) {
    const file = ps.pop();
    if (file instanceof PsFile) file.rest();
  },
  status(ps) {
    ps.push(ps.pop() instanceof PsFile);
  },
  readhexstring: readHexString,
  readstring: readString,
  readline: readLine,
  read(ps) {
    const byte = takeFile(ps, 'read').read();
    // At the end of the data, false is pushed without a byte.
    if (byte >= 0) ps.push(byte);
    ps.push(byte >= 0);
  },
  bytesavailable(ps) {
    const { pos, end } = takeFile(ps, 'bytesavailable').source;
    ps.push(end - pos);
  },
  fileposition(ps) {
    ps.push(takeFile(ps, 'fileposition').source.pos);
  },
  setfileposition(ps) {
    const position = ps.int();
    const { source } = takeFile(ps, 'setfileposition');
    // Positions outside the data are moved to its nearest end.
    source.pos = Math.max(0, Math.min(source.end, position));
  },
  filter,
  eexec: runSecret,
};
