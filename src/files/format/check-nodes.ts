/*
 * Validates a node record and the artwork embedded in it. checkNode mends the fields shared by all
 * types, then drops bad kept styles, then runs the check for the node's type and finally those
 * registered in nodeChecks, each on the result of the one before. Identity carries the verdict:
 * getting the same object back means nothing was wrong, and isStyle, isAppearance and
 * isSoundSubtree rely on this to refuse what would need a repair.
 */
import { isFiniteNumber } from '../../base/numbers';
import type { Node, Subtree } from '../../core/document/node';
import { DEFAULT_STYLE } from '../../core/document/node-defaults';
import { repairTree } from '../../core/document/repair-tree';
import { BRUSHED_STROKE_FIELDS } from './check-brushes';
import { isColor, isPaint } from './check-paints';
import { checkPath } from './check-path';
import { checkText } from './check-text';
import {
  type Field,
  isFlag,
  isMatrix,
  isNumberList,
  isRecord,
  isText,
  mended,
  type Raw,
} from './check-values';
import { keptStyleFields, type NodeCheck, nodeChecks } from './node-checks';

/**
 * A map, since a type such as "constructor" would find an inherited member in a plain object. The
 * field tables are declared further down, so they are read inside functions; naming them directly
 * here would throw while the module loads.
 */
const checks = new Map<string, NodeCheck>([
  ['layer', node => (Array.isArray(node.children) ? mended(node, LAYER_FIELDS) : null)],
  ['group', node => (Array.isArray(node.children) ? mended(node, GROUP_FIELDS) : null)],
  ['compound', node => (Array.isArray(node.children) ? node : null)],
  ['path', checkPath],
  ['text', checkText],
  ['image', checkImage],
]);

/** Checks a node. Returns the same record if it is valid, else a repaired copy, or null if it is no node. */
export function checkNode(value: unknown): Node | null {
  if (!isRecord(value) || !isText(value.type)) return null;
  const common = mended(value, COMMON_FIELDS);
  let sound = (checks.get(value.type) ?? asItIs)(withSoundStyles(common));
  // A null from one check ends the chain, as &&= skips the remaining ones.
  for (const check of nodeChecks.get(value.type) ?? []) sound &&= check(sound);
  return sound as Node | null;
}

const asItIs: NodeCheck = node => node;

const isStyle = (value: unknown) => isRecord(value) && mended(value, STYLE_FIELDS) === value;

/**
 * A kept style with an invalid style field is dropped whole, instead of being mended field by
 * field like the node's own style.
 */
function withSoundStyles(node: Raw): Raw {
  let sound = node;
  for (const key of keptStyleFields)
    if (node[key] !== undefined) sound = mended(sound, [[key, isStyle, undefined]]);
  return sound;
}

const isEffect = (value: unknown): value is Raw => isRecord(value) && isText(value.type);
const isArrow = (value: unknown) => value === null || (isRecord(value) && isText(value.shape));

export const STYLE_FIELDS: readonly Field[] = [
  ['fill', isPaint, null],
  ['stroke', isPaint, null],
  ['strokeWidth', isFiniteNumber, DEFAULT_STYLE.strokeWidth],
  ['strokeCap', isText, DEFAULT_STYLE.strokeCap],
  ['strokeJoin', isText, DEFAULT_STYLE.strokeJoin],
  ['miterLimit', isFiniteNumber, DEFAULT_STYLE.miterLimit],
  ['strokeAlign', isText, DEFAULT_STYLE.strokeAlign],
  ['dash', isNumberList, DEFAULT_STYLE.dash],
  ['dashOffset', isFiniteNumber, DEFAULT_STYLE.dashOffset],
  ['arrowStart', isArrow, null],
  ['arrowEnd', isArrow, null],
  ['opacity', isFiniteNumber, DEFAULT_STYLE.opacity],
  ['blendMode', isText, DEFAULT_STYLE.blendMode],
  ['effects', value => Array.isArray(value) && value.every(isEffect), DEFAULT_STYLE.effects],
  ...BRUSHED_STROKE_FIELDS,
];

/**
 * Children that are no array are dropped here, before the check by type: a path can survive that,
 * a layer becomes null. isAppearance and isOpacityMask are referenced while the module loads,
 * which works because function declarations are hoisted.
 */
const COMMON_FIELDS: readonly Field[] = [
  ...STYLE_FIELDS,
  ['children', Array.isArray, undefined],
  ['name', isText, ''],
  ['hidden', isFlag, false],
  ['locked', isFlag, false],
  ['appearance', isAppearance, undefined],
  ['live', value => isRecord(value) && isText(value.kind), undefined],
  ['frameAngle', isFiniteNumber, undefined],
  ['outlinesBefore', isFiniteNumber, undefined],
  ['opacityMask', isOpacityMask, undefined],
  ['url', isText, undefined],
  ['notes', isText, undefined],
  ['imageMap', value => value === 'none' || value === 'rect' || value === 'polygon', undefined],
  ['dataSet', isText, undefined],
  ['bindings', value => isRecord(value) && Object.values(value).every(isText), undefined],
];

const LAYER_FIELDS: readonly Field[] = [['color', isColor, '#4f80ff']];
const GROUP_FIELDS: readonly Field[] = [['clip', isFlag, false]];

export function isAppearance(value: unknown): boolean {
  const isItem = (item: unknown) => isEffect(item) && mended(item, STYLE_FIELDS) === item;
  return Array.isArray(value) && value.every(isItem);
}

/**
 * The art goes through checkNode again, so masks inside masked artwork are checked too.
 */
function isOpacityMask(value: unknown): boolean {
  return isRecord(value) && isMatrix(value.transform) && isSoundSubtree(value.art);
}

/**
 * Whether artwork embedded in a record is valid. It is never repaired: if this fails, the field that holds it
 * is removed.
 */
export function isSoundSubtree(value: unknown): value is Subtree {
  if (!isRecord(value) || !isText(value.root) || !Array.isArray(value.nodes)) return false;
  const nodes = new Map<string, Node>();
  for (const node of value.nodes) {
    if (!isRecord(node) || !isText(node.id) || checkNode(node) !== (node as unknown)) return false;
    nodes.set(node.id, node as unknown as Node);
  }
  // Ids a, b, b leave two map entries for three records, so duplicates are refused. A count above
  // 0 from repairTree means the structure was broken.
  return nodes.size === value.nodes.length && nodes.has(value.root) && repairTree(nodes) === 0;
}

/**
 * An invalid transform becomes the identity matrix, whereas a missing asset or size costs the
 * whole node.
 */
function checkImage(node: Raw): Raw | null {
  if (!isText(node.asset) || !isFiniteNumber(node.width) || !isFiniteNumber(node.height)) return null;
  return isMatrix(node.transform) ? node : { ...node, transform: [1, 0, 0, 1, 0, 0] };
}
