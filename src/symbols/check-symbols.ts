import { isFiniteNumber } from '../base/numbers';
import { STYLE_FIELDS } from '../files/format/check-nodes';
import { isColor } from '../files/format/check-paints';
import { isFlag, isMatrix, isRecord, isText, mended, type Raw } from '../files/format/check-values';
import { registerNodeCheck } from '../files/format/node-checks';
import type { SymbolDef } from './model/symbol-records';

/** Has files with symbols checked for all that the program reads from them without looking. */
export function registerSymbolChecks(): void {
  registerNodeCheck('symbols', node =>
    Array.isArray(node.children)
      ? {
          ...node,
          parent: null,
          editing: Array.isArray(node.editing) ? node.editing.filter(isEditEntry) : [],
        }
      : null,
  );
  registerNodeCheck('group', node =>
    node.symbolDef === undefined ? node : { ...node, symbolDef: soundDefinition(node.symbolDef) },
  );
  registerNodeCheck('instance', node =>
    isText(node.symbol)
      ? mended(node, [
          ['transform', isMatrix, [1, 0, 0, 1, 0, 0]],
          ['overrides', isOverrides, undefined],
          ['style', isStyle, undefined],
          ['tint', isTint, undefined],
        ])
      : null,
  );
}

const isEditEntry = (entry: unknown) =>
  isRecord(entry) &&
  isText(entry.id) &&
  (entry.index === null || isFiniteNumber(entry.index)) &&
  (entry.via === null || isText(entry.via));

const isStyle = (value: unknown) => isRecord(value) && mended(value, STYLE_FIELDS) === value;
const isOverrides = (value: unknown) => isRecord(value) && Object.values(value).every(isStyle);
const isTint = (value: unknown) => isRecord(value) && isColor(value.color) && isFiniteNumber(value.amount);

const hasNumbers = (value: unknown, ...keys: string[]): value is Raw =>
  isRecord(value) && keys.every(key => isFiniteNumber(value[key]));

function soundDefinition(value: unknown): SymbolDef {
  const { kind, reg, slice9, pixelAlign, source, origin } = isRecord(value) ? value : ({} as Raw);
  return {
    kind: kind === 'static' ? 'static' : 'dynamic',
    reg: hasNumbers(reg, 'x', 'y') ? (reg as unknown as SymbolDef['reg']) : { x: 0, y: 0 },
    slice9: hasNumbers(slice9, 'x', 'y', 'w', 'h') ? (slice9 as unknown as SymbolDef['slice9']) : null,
    pixelAlign: isFlag(pixelAlign) && pixelAlign,
    ...(isText(source) && { source }),
    ...(isText(origin) && { origin }),
  };
}
