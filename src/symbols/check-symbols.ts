import { isFiniteNumber } from '../base/numbers';
import type { SymbolDef } from '../core/document/symbol-records';
import { STYLE_FIELDS } from '../files/format/check-nodes';
import { isColor } from '../files/format/check-paints';
import {
  isFlag,
  isMatrix,
  isRecord,
  isText,
  mended,
  type Raw,
  soundList,
} from '../files/format/check-values';
import { registerNodeCheck } from '../files/format/node-checks';

/** Registers the checks for symbols in files. Other code relies on these values being valid. */
export function registerSymbolChecks(): void {
  registerNodeCheck('symbols', node => {
    if (!Array.isArray(node.children)) return null;
    const editing = soundList(node.editing, isEditEntry) ?? [];
    return editing === node.editing && node.parent === null ? node : { ...node, parent: null, editing };
  });
  registerNodeCheck('group', node =>
    mended(node, [
      ['symbolDef', isDefinition, soundDefinition(node.symbolDef)],
      ['importedSymbol', isImportMark, undefined],
    ]),
  );
  registerNodeCheck('instance', node =>
    isText(node.symbol)
      ? mended(isMatrix(node.transform) ? node : { ...node, transform: [1, 0, 0, 1, 0, 0] }, [
          ['overrides', isOverrides, undefined],
          ['style', isStyle, undefined],
          ['tint', isTint, undefined],
        ])
      : null,
  );
}

const isEditEntry = (entry: unknown): entry is Raw =>
  isRecord(entry) &&
  isText(entry.id) &&
  (entry.index === null || isFiniteNumber(entry.index)) &&
  (entry.via === null || isText(entry.via));

const isImportMark = (value: unknown) =>
  isRecord(value) && isText(value.key) && isText(value.name) && isMatrix(value.m);

const isStyle = (value: unknown) => isRecord(value) && mended(value, STYLE_FIELDS) === value;
const isOverrides = (value: unknown) => isRecord(value) && Object.values(value).every(isStyle);
const isTint = (value: unknown) => isRecord(value) && isColor(value.color) && isFiniteNumber(value.amount);

const hasNumbers = (value: unknown, ...keys: string[]): value is Raw =>
  isRecord(value) && keys.every(key => isFiniteNumber(value[key]));

const isPoint = (value: unknown) => hasNumbers(value, 'x', 'y');
const isSlice = (value: unknown) => value === null || hasNumbers(value, 'x', 'y', 'w', 'h');

function isDefinition(value: unknown): boolean {
  return (
    isRecord(value) &&
    (value.kind === 'static' || value.kind === 'dynamic') &&
    isPoint(value.reg) &&
    isSlice(value.slice9) &&
    isFlag(value.pixelAlign)
  );
}

function soundDefinition(value: unknown): SymbolDef {
  const { kind, reg, slice9, pixelAlign, source, origin } = isRecord(value) ? value : ({} as Raw);
  return {
    kind: kind === 'static' ? 'static' : 'dynamic',
    reg: isPoint(reg) ? (reg as unknown as SymbolDef['reg']) : { x: 0, y: 0 },
    slice9: isSlice(slice9) ? (slice9 as SymbolDef['slice9']) : null,
    pixelAlign: pixelAlign === true,
    ...(isText(source) && { source }),
    ...(isText(origin) && { origin }),
  };
}
