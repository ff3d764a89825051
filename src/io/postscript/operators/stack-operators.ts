import type { PostScriptInterpreter } from '../interpreter';
import { MARK, PsArray, PsDict, PsError, PsMark, type PsOperators, PsString } from '../objects';

/** Returns the number of operands above the topmost mark. */
function aboveMark({ os }: PostScriptInterpreter): number {
  const at = os.findLastIndex(object => object instanceof PsMark);
  if (at < 0) throw new PsError('unmatchedmark');
  return os.length - at - 1;
}

/** Pops everything down to the topmost mark. Returns the operands without the mark. */
function takeToMark(ps: PostScriptInterpreter) {
  const count = aboveMark(ps);
  ps.allocate(16 * count);
  return ps.os.splice(ps.os.length - count - 1).slice(1);
}

const mark = (ps: PostScriptInterpreter) => ps.push(MARK);

/** Copies operands, or the content of one object into another. */
function copy(ps: PostScriptInterpreter): void {
  const { os } = ps;
  const top = ps.pop();
  if (typeof top === 'number') {
    const count = Math.trunc(top);
    if (count > os.length) throw new PsError('rangecheck', 'copy');
    ps.charge(Math.max(0, count));
    if (count > 0) for (const object of os.slice(-count)) ps.push(object);
    return;
  }
  const source = ps.pop();
  if (source instanceof PsArray && top instanceof PsArray) {
    if (top.len < source.len) throw new PsError('rangecheck', 'copy');
    ps.charge(source.len);
    for (const [i, item] of [...source.list()].entries()) top.set(i, item);
    ps.push(top.part(0, source.len));
  } else if (source instanceof PsString && top instanceof PsString) {
    if (top.len < source.len) throw new PsError('rangecheck', 'copy');
    ps.charge(source.len / 16);
    top.bytes.set(source.data(), top.off);
    ps.push(top.part(0, source.len));
  } else {
    if (source instanceof PsDict && top instanceof PsDict) {
      ps.allocate(64 * source.map.size);
      for (const [key, value] of source.map) top.map.set(key, value);
    }
    ps.push(top);
  }
}

export const STACK_OPERATORS: PsOperators = {
  pop: ps => void ps.pop(),
  exch(ps) {
    const [b, a] = [ps.pop(), ps.pop()];
    ps.os.push(b, a);
  },
  dup(ps) {
    const top = ps.pop();
    ps.push(top);
    ps.push(top);
  },
  copy,
  index(ps) {
    const i = ps.int();
    if (!(i >= 0 && i < ps.os.length)) throw new PsError('rangecheck', 'index');
    ps.push(ps.os[ps.os.length - 1 - i]);
  },
  roll(ps) {
    const [by, count] = [ps.int(), ps.int()];
    const { os } = ps;
    if (!(count >= 0 && count <= os.length)) throw new PsError('rangecheck', 'roll');
    if (!count) return;
    ps.charge(count / 8);
    const shift = ((by % count) + count) % count;
    if (shift) os.push(...os.splice(os.length - count, count - shift));
  },
  clear: ps => void (ps.os.length = 0),
  count: ps => ps.push(ps.os.length),
  mark,
  '[': mark,
  '<<': mark,
  ']': ps => ps.push(new PsArray(takeToMark(ps))),
  '>>'(ps) {
    const dict = new PsDict();
    const entries = takeToMark(ps);
    for (let i = 0; i + 1 < entries.length; i += 2) dict.set(entries[i], entries[i + 1]);
    ps.push(dict);
  },
  cleartomark(ps) {
    ps.os.length -= aboveMark(ps) + 1;
  },
  counttomark: ps => ps.push(aboveMark(ps)),
};
