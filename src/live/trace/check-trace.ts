/*
 * Checks the stored result of a trace before the rest of the program uses it. Options are
 * normalized, while a result is kept whole or replaced by null: one bad shape, seam, count or path
 * command rejects all of it.
 */
import { deepEqual } from '../../base/equal';
import { normalizeTraceOptions } from '../../engines/tracing/trace-options';
import { isRecord, isText, type Raw } from '../../files/format/check-values';

const COLOR = /^#[0-9a-f]{6}$/;

/** Completes the options of an imported trace. Removes an invalid result, which is then traced again. */
export function withSoundTrace(node: Raw): Raw {
  const live = node.live as Raw | undefined;
  if (live?.kind !== 'trace') return node;
  const options = normalizeTraceOptions(live.options);
  const result = isSoundResult(live.result) ? live.result : null;
  // Returns the same object when nothing had to change; a missing result counts as null here.
  if (result === (live.result ?? null) && deepEqual(options, live.options)) return node;
  return { ...node, live: { ...live, options, result } };
}

function isSoundResult(result: unknown): boolean {
  if (!isRecord(result) || !isText(result.key)) return false;
  // Missing seams are accepted as an empty list, but null is not.
  const { w, h, shapes, seams = [], stats } = result;
  return (
    [w, h].every(side => Number.isInteger(side) && (side as number) > 0) &&
    isRecord(stats) &&
    ['paths', 'anchors', 'colors'].every(count => Number.isFinite(stats[count])) &&
    Array.isArray(shapes) &&
    shapes.every(isSoundShape) &&
    Array.isArray(seams) &&
    seams.every(isSoundShape)
  );
}

function isSoundShape(shape: unknown): boolean {
  if (!isRecord(shape) || !isText(shape.d) || !isPath(shape.d)) return false;
  // A shape with `f` needs only that colour; without it, both the colour `s` and a positive width
  // `sw` are required.
  if (shape.f !== undefined) return isText(shape.f) && COLOR.test(shape.f);
  return isText(shape.s) && COLOR.test(shape.s) && Number.isFinite(shape.sw) && (shape.sw as number) > 0;
}

function isPath(data: string): boolean {
  // The lookahead keeps each letter with its numbers: "M0 0L5 0Z" becomes "M0 0", "L5 0" and "Z".
  return data.startsWith('M') && data.split(/(?=[MLCZ])/).every(isCommand);
}

const NUMBERS: Record<string, number> = { M: 2, L: 2, C: 6 };

function isCommand(text: string): boolean {
  if (text === 'Z') return true;
  // Numbers are parted by exactly one space. An extra one leaves an empty text, which `Number`
  // would read as 0, hence the separate test.
  const numbers = text.slice(1).split(' ');
  return (
    numbers.length === NUMBERS[text[0]] && numbers.every(each => each !== '' && Number.isFinite(Number(each)))
  );
}
