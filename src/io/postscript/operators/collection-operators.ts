/*
 * Implements the operators that create, read, change and search strings, arrays and dictionaries,
 * and those that manage the dictionary stack. Operands come off the operand stack `ps.os` with the
 * last one first, and results go back onto it. Work and memory are reported through `ps.charge`
 * and `ps.allocate`, mostly before the costly step. Parts of strings and arrays share the storage
 * of the whole, so a change to one shows in the other. Names are looked up from the top of `ps.ds`
 * downwards.
 */
import type { PostScriptInterpreter } from '../interpreter';
import {
  PsArray,
  PsDict,
  PsError,
  PsFile,
  PsName,
  type PsObject,
  PsOperator,
  type PsOperators,
  PsString,
} from '../objects';

/**
 * How deeply `bindProcedure` follows nested procedures. A procedure can contain itself, so the
 * recursion needs an end.
 */
const MOST_LEVELS = 30;
/** The number of dictionaries at the bottom of the stack that can't be removed. */
const PERMANENT = 3;

function lengthOf(object: PsObject): number {
  if (object instanceof PsDict) return object.map.size;
  if (object instanceof PsName) return object.name.length;
  return object instanceof PsArray || object instanceof PsString ? object.len : 0;
}

/**
 * Pops the operand even if it has the wrong type; the operator's name only serves the error
 * message.
 */
function dictAt(ps: PostScriptInterpreter, operator: string): PsDict {
  const dict = ps.pop();
  if (!(dict instanceof PsDict)) throw new PsError('typecheck', operator);
  return dict;
}

/** Returns an operand as an index into an array or string. Throws if it is out of range. */
function indexIn({ len }: PsArray | PsString, index: PsObject, operator: string): number {
  if (typeof index !== 'number') throw new PsError('typecheck', operator);
  const i = Math.trunc(index);
  // The negated test also refuses NaN, for which both comparisons are false. Truncation comes
  // first, so -0.5 is accepted as index 0, while 3 is refused for a length of 3.
  if (!(i >= 0 && i < len)) throw new PsError('rangecheck', operator);
  return i;
}

/** The estimated memory of a new entry, in bytes. */
const ENTRY = 64;

function define(ps: PostScriptInterpreter, dict: PsDict, key: PsObject, value: PsObject): void {
  // The size before and after tells whether the key is new. Replacing the value of an existing key
  // takes no further memory.
  const { size } = dict.map;
  dict.set(key, value);
  if (dict.map.size > size) ps.allocate(ENTRY);
}

function getInterval(ps: PostScriptInterpreter): void {
  const [count, index, object] = [ps.int(), ps.int(), ps.pop()];
  if (!(object instanceof PsArray || object instanceof PsString))
    throw new PsError('typecheck', 'getinterval');
  // An empty part at the very end is allowed: with length 5, index 5 and count 0 pass, but index 3
  // and count 3 fail, since 6 > 5.
  if (!(index >= 0 && count >= 0 && index + count <= object.len))
    throw new PsError('rangecheck', 'getinterval');
  ps.push(object.part(index, count));
}

function putInterval(ps: PostScriptInterpreter): void {
  const [source, index, target] = [ps.pop(), ps.int(), ps.pop()];
  if (index < 0) throw new PsError('rangecheck', 'putinterval');
  if (source instanceof PsString && target instanceof PsString) {
    // Copies only what fits behind the index: with a target of 10 bytes, index 8 and a source of 5
    // bytes, 2 bytes are copied.
    const count = Math.max(0, Math.min(source.len, target.len - index));
    ps.charge(count / 16);
    target.bytes.set(source.data().subarray(0, count), target.off + index);
  } else if (source instanceof PsArray && target instanceof PsArray) {
    // `list()` may return the array's own storage. The slice is a separate copy, so overlapping
    // parts of one array don't overwrite elements that are still to be read.
    const items = source.list().slice(0, Math.max(0, target.len - index));
    ps.charge(items.length);
    for (const [i, item] of items.entries()) target.set(index + i, item);
  } else throw new PsError('typecheck', 'putinterval');
}

/** Replaces the names of operators in a procedure with the operators. */
function bindProcedure(ps: PostScriptInterpreter, procedure: PsArray, depth = 0): void {
  if (depth > MOST_LEVELS) return;
  ps.charge(procedure.len);
  for (let i = 0; i < procedure.len; i++) {
    const item = procedure.get(i);
    if (item instanceof PsName && item.exec) {
      // Only names that currently stand for operators are replaced. Those keep their meaning if
      // the program redefines the name later; other names stay and are looked up when executed.
      const value = ps.lookup(item.name);
      if (value instanceof PsOperator) procedure.set(i, value);
    } else if (item instanceof PsArray && item.exec) bindProcedure(ps, item, depth + 1);
  }
}

/** Searches a string for another one. The results share the bytes of the string. */
function search(ps: PostScriptInterpreter, onlyAtStart: boolean): void {
  const [seek, string] = [ps.pop(), ps.pop()];
  if (!(seek instanceof PsString && string instanceof PsString)) throw new PsError('typecheck');
  ps.charge((seek.len + string.len) / 4);
  // Both texts have one character for each byte, so a position in the text is also a byte offset
  // for `part`.
  const [text, sought] = [string.text(), seek.text()];
  const at = onlyAtStart ? (text.startsWith(sought) ? 0 : -1) : text.indexOf(sought);
  if (at < 0) ps.push(string);
  else {
    // Pushes the rest, the match and, for `search`, what precedes it. Searching "abcde" for "cd"
    // leaves "e", "cd", "ab" and true, with true on top.
    ps.push(string.part(at + seek.len, string.len - at - seek.len));
    ps.push(string.part(at, seek.len));
    if (!onlyAtStart) ps.push(string.part(0, at));
  }
  ps.push(at >= 0);
}

/**
 * Reads one object from a file or a string. A file just moves on to the position after the object,
 * while a string can't move, so its unread part is pushed below the object. If nothing is left,
 * only false is pushed.
 */
function token(ps: PostScriptInterpreter): void {
  const from = ps.pop();
  if (from instanceof PsFile) {
    const { pos } = from.source;
    const object = from.source.next();
    ps.charge(from.source.pos - pos);
    if (object !== undefined) ps.push(object);
    ps.push(object !== undefined);
    return;
  }
  if (!(from instanceof PsString)) throw new PsError('typecheck', 'token');
  const scanner = ps.scan(from.data());
  const object = scanner.next();
  ps.charge(scanner.pos);
  if (object !== undefined) {
    ps.push(from.part(scanner.pos, from.len - scanner.pos));
    ps.push(object);
  }
  ps.push(object !== undefined);
}

export const COLLECTION_OPERATORS: PsOperators = {
  string(ps) {
    const length = Math.max(0, ps.int());
    // Counted before the bytes are reserved, so that a limit can stop a huge request in time.
    ps.allocate(length);
    ps.push(new PsString(new Uint8Array(length)));
  },
  array(ps) {
    const length = Math.max(0, ps.int());
    ps.allocate(16 * length);
    ps.push(new PsArray(new Array<PsObject>(length).fill(null)));
  },
  packedarray(ps) {
    const count = ps.int();
    // Without this check, `splice` would get a negative start, which counts from the end: a count
    // of 5 on a stack of 3 would take the top 2 objects.
    if (!(count >= 0 && count <= ps.os.length)) throw new PsError('rangecheck', 'packedarray');
    ps.allocate(16 * count);
    ps.push(new PsArray(ps.os.splice(ps.os.length - count)));
  },
  dict(ps) {
    // The requested capacity is read only to remove it from the stack, since the map grows as
    // needed.
    ps.num();
    ps.allocate(256);
    ps.push(new PsDict());
  },
  length: ps => ps.push(lengthOf(ps.pop())),
  maxlength(ps) {
    ps.pop();
    ps.push(1000);
  },
  get(ps) {
    const [key, object] = [ps.pop(), ps.pop()];
    if (object instanceof PsDict) {
      const value = object.get(key);
      // Only a missing entry is an error; a stored null is an ordinary value.
      if (value === undefined) throw new PsError('undefined', 'get');
      ps.push(value);
    } else if (object instanceof PsArray || object instanceof PsString)
      ps.push(object.get(indexIn(object, key, 'get')));
    else throw new PsError('typecheck', 'get');
  },
  put(ps) {
    const [value, key, object] = [ps.pop(), ps.pop(), ps.pop()];
    if (object instanceof PsDict) define(ps, object, key, value);
    else if (object instanceof PsArray) object.set(indexIn(object, key, 'put'), value);
    else if (object instanceof PsString) object.set(indexIn(object, key, 'put'), Number(value));
  },
  getinterval: getInterval,
  putinterval: putInterval,
  aload(ps) {
    const array = ps.pop();
    if (!(array instanceof PsArray)) throw new PsError('typecheck', 'aload');
    ps.charge(array.len);
    for (const item of array.list()) ps.push(item);
    ps.push(array);
  },
  astore(ps) {
    const array = ps.pop();
    if (!(array instanceof PsArray)) throw new PsError('typecheck', 'astore');
    // Checked before any element is popped, so that a stack that is too short isn't partly moved
    // into the array.
    if (array.len > ps.os.length) throw new PsError('stackunderflow', 'astore');
    ps.charge(array.len);
    // The top of the stack belongs in the last element, so filling backwards keeps the order: 1 2
    // 3 becomes [1 2 3].
    for (let i = array.len - 1; i >= 0; i--) array.set(i, ps.pop());
    ps.push(array);
  },

  begin(ps) {
    const dict = dictAt(ps, 'begin');
    if (ps.ds.length > 1000) throw new PsError('dictstackoverflow');
    ps.ds.push(dict);
  },
  end(ps) {
    if (ps.ds.length > PERMANENT) ps.ds.pop();
  },
  // Shortening the array drops the dictionaries above the permanent ones. `void` hides the
  // assigned number, since an action may return only remaining work.
  cleardictstack: ps => void (ps.ds.length = PERMANENT),
  countdictstack: ps => ps.push(ps.ds.length),
  dictstack(ps) {
    const array = ps.pop();
    if (!(array instanceof PsArray) || array.len < ps.ds.length) throw new PsError('rangecheck', 'dictstack');
    for (const [i, dict] of ps.ds.entries()) array.set(i, dict);
    // The array may be longer than the stack, so the answer covers just the filled elements.
    ps.push(array.part(0, ps.ds.length));
  },
  currentdict: ps => ps.push(ps.ds[ps.ds.length - 1]),
  def(ps) {
    const value = ps.pop();
    define(ps, ps.ds[ps.ds.length - 1], ps.pop(), value);
  },
  load(ps) {
    const key = PsDict.key(ps.pop());
    const value = ps.ds.findLast(dict => dict.map.has(key))?.map.get(key);
    if (value === undefined) throw new PsError('undefined', 'load');
    ps.push(value);
  },
  store(ps) {
    const [value, name] = [ps.pop(), ps.pop()];
    const key = PsDict.key(name);
    // Changes the entry where the name is already defined, in the topmost such dictionary. Only an
    // unknown name is added to the current dictionary, unlike `def`, which uses that one
    // regardless.
    define(ps, ps.ds.findLast(each => each.map.has(key)) ?? ps.ds[ps.ds.length - 1], name, value);
  },
  known(ps) {
    const [key, dict] = [ps.pop(), ps.pop()];
    ps.push(dict instanceof PsDict && dict.get(key) !== undefined);
  },
  undef(ps) {
    const [key, dict] = [ps.pop(), ps.pop()];
    if (dict instanceof PsDict) dict.map.delete(PsDict.key(key));
  },
  where(ps) {
    const key = PsDict.key(ps.pop());
    const dict = ps.ds.findLast(each => each.map.has(key));
    if (dict) ps.push(dict);
    ps.push(!!dict);
  },
  bind(ps) {
    const object = ps.pop();
    // Binding changes the procedure in place, so the same object is pushed again. Other objects
    // pass through unchanged.
    if (object instanceof PsArray && object.exec) bindProcedure(ps, object);
    ps.push(object);
  },

  search: ps => search(ps, false),
  anchorsearch: ps => search(ps, true),
  token,
};
