import { isFiniteNumber } from '../../base/numbers';
import type { Node, Subtree } from '../../core/document/node';
import { CHAR_DEFAULTS, DEFAULT_STYLE, TEXT_PARA_DEFAULTS } from '../../core/document/node-defaults';
import { repairTree } from '../../core/document/repair-tree';
import type { Anchor } from '../../core/geometry/types';
import { isColor, isPaint } from './check-paints';
import {
  isFlag,
  isMatrix,
  isNumberList,
  isRecord,
  isText,
  type Raw,
  soundLike,
  soundList,
} from './check-values';

/**
 * Mends one type's own fields: answers the record, a mended copy, or null when it can't be that type. The rest
 * of the program trusts its records, so whatever code reads without looking must be made sure of here.
 */
export type NodeCheck = (node: Raw) => Raw | null;

const checks = new Map<string, NodeCheck>([
  ['layer', node => (Array.isArray(node.children) ? mended(node, LAYER_FIELDS) : null)],
  ['group', node => (Array.isArray(node.children) ? mended(node, GROUP_FIELDS) : null)],
  ['compound', node => (Array.isArray(node.children) ? node : null)],
  ['path', checkPath],
  ['text', checkText],
  ['image', checkImage],
]);

/** Adds the check of a feature's own node type. */
export function registerNodeCheck(type: string, check: NodeCheck): void {
  checks.set(type, check);
}

/** The record as the program may read it, a mended copy, or null for what is no node. */
export function checkNode(value: unknown): Node | null {
  if (!isRecord(value) || !isText(value.type)) return null;
  const common = mended(value, COMMON_FIELDS);
  const check = checks.get(value.type);
  return (check ? check(common) : common) as Node | null;
}

/** A field's check and what stands in for a bad value; `undefined` takes the field away. */
type Field = readonly [key: string, isSound: (value: unknown) => boolean, instead: unknown];

const isEffect = (value: unknown): value is Raw => isRecord(value) && isText(value.type);
const isArrow = (value: unknown) => value === null || (isRecord(value) && isText(value.shape));

const STYLE_FIELDS: readonly Field[] = [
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
];

const COMMON_FIELDS: readonly Field[] = [
  ...STYLE_FIELDS,
  ['children', Array.isArray, undefined],
  ['name', isText, ''],
  ['hidden', isFlag, false],
  ['locked', isFlag, false],
  ['appearance', isAppearance, undefined],
  ['live', value => isRecord(value) && isText(value.kind), undefined],
  ['frameAngle', isFiniteNumber, undefined],
  ['opacityMask', isOpacityMask, undefined],
];

const LAYER_FIELDS: readonly Field[] = [['color', isColor, '#4f80ff']];
const GROUP_FIELDS: readonly Field[] = [['clip', isFlag, false]];

/** The record with its bad fields replaced, in a copy when there are any. */
function mended(node: Raw, fields: readonly Field[]): Raw {
  let sound = node;
  for (const [key, isSound, instead] of fields) {
    const value = node[key];
    if (value === undefined || isSound(value)) continue;
    if (sound === node) sound = { ...node };
    if (instead === undefined) delete sound[key];
    else sound[key] = instead;
  }
  return sound;
}

function isAppearance(value: unknown): boolean {
  const isItem = (item: unknown) => isEffect(item) && mended(item, STYLE_FIELDS) === item;
  return Array.isArray(value) && value.every(isItem);
}

function isOpacityMask(value: unknown): boolean {
  return isRecord(value) && isMatrix(value.transform) && isSoundSubtree(value.art);
}

/**
 * Whether artwork that a record carries inside itself can be used as it stands. One that can't isn't mended:
 * the field that holds it goes.
 */
export function isSoundSubtree(value: unknown): value is Subtree {
  if (!isRecord(value) || !isText(value.root) || !Array.isArray(value.nodes)) return false;
  const nodes = new Map<string, Node>();
  for (const node of value.nodes) {
    if (!isRecord(node) || !isText(node.id) || checkNode(node) !== (node as unknown)) return false;
    nodes.set(node.id, node as unknown as Node);
  }
  return nodes.size === value.nodes.length && nodes.has(value.root) && repairTree(nodes) === 0;
}

function checkPath(node: Raw): Raw | null {
  const anchors = soundAnchors(node.anchors);
  if (!anchors) return null;
  const sound = anchors === node.anchors ? node : { ...node, anchors };
  return mended(sound, [
    ['closed', isFlag, false],
    ['shape', isLiveShape, undefined],
  ]);
}

/** A live shape draws itself anew from its numbers; with one of them bad, the anchors still hold the outline. */
function isLiveShape(value: unknown): boolean {
  if (!isRecord(value)) return false;
  const numbers = SHAPE_NUMBERS[value.kind as keyof typeof SHAPE_NUMBERS];
  return Array.isArray(numbers) && numbers.every(key => isFiniteNumber(value[key]));
}

const SHAPE_NUMBERS = {
  rect: ['cx', 'cy', 'w', 'h'],
  ellipse: ['cx', 'cy', 'w', 'h'],
  polygon: ['cx', 'cy', 'r', 'sides'],
  star: ['cx', 'cy', 'r1', 'r2', 'points'],
  line: ['x1', 'y1', 'x2', 'y2'],
};

/** Anchors without a place go; a bad handle is taken back to its point. */
function soundAnchors(value: unknown): Anchor[] | null {
  if (!Array.isArray(value)) return null;
  if (value.every(isSoundAnchor)) return value;
  return value.flatMap(anchor => {
    if (!isRecord(anchor) || !isFiniteNumber(anchor.x) || !isFiniteNumber(anchor.y)) return [];
    const { x, y } = anchor;
    const place = (handle: unknown, point: number) => (isFiniteNumber(handle) ? handle : point);
    const corner = isCorner(anchor.corner) ? { corner: anchor.corner } : {};
    const sound = { x, y, ix: place(anchor.ix, x), iy: place(anchor.iy, y) };
    return [{ ...sound, ox: place(anchor.ox, x), oy: place(anchor.oy, y), ...corner } as Anchor];
  });
}

function isSoundAnchor(anchor: unknown): anchor is Anchor {
  // NaN and infinities can't stand in JSON, but 1e999 reads as one; the sum is finite only when all are.
  if (typeof anchor !== 'object' || anchor === null) return false;
  const { x, y, ix, iy, ox, oy, corner } = anchor as Anchor;
  return (
    typeof x === 'number' &&
    typeof y === 'number' &&
    typeof ix === 'number' &&
    typeof iy === 'number' &&
    typeof ox === 'number' &&
    typeof oy === 'number' &&
    Number.isFinite(x + y + ix + iy + ox + oy) &&
    (corner === undefined || isCorner(corner))
  );
}

const isCorner = (value: unknown) => isRecord(value) && isFiniteNumber(value.r);

function checkImage(node: Raw): Raw | null {
  if (!isText(node.asset) || !isFiniteNumber(node.width) || !isFiniteNumber(node.height)) return null;
  return isMatrix(node.transform) ? node : { ...node, transform: [1, 0, 0, 1, 0, 0] };
}

function checkText(node: Raw): Raw | null {
  if (!isText(node.text)) return null;
  const sound = mended(node, [
    ['kind', value => value === 'point' || value === 'area' || value === 'path', 'point'],
    ['x', isFiniteNumber, 0],
    ['y', isFiniteNumber, 0],
    ['width', isFiniteNumber, 0],
    ['height', isFiniteNumber, 0],
    ['transform', isMatrix, [1, 0, 0, 1, 0, 0]],
    ['areaPath', value => soundAnchors(value) === value, undefined],
    ['pathAnchors', value => soundAnchors(value) === value, undefined],
    ['areaOptions', isRecord, undefined],
    ['pathOptions', isRecord, undefined],
  ]);
  const char = soundLike(sound.char, CHAR_DEFAULTS);
  const para = soundLike(sound.para, TEXT_PARA_DEFAULTS);
  const runs = soundList(sound.runs, isRun);
  const paras = soundList(sound.paras, (entry): entry is Raw | null => entry === null || isRecord(entry));
  if (char === sound.char && para === sound.para && runs === sound.runs && paras === sound.paras)
    return sound;
  return { ...sound, char, para, runs, paras };
}

const isRun = (run: unknown): run is Raw =>
  isRecord(run) && isFiniteNumber(run.len) && run.len > 0 && soundLike(run, CHAR_DEFAULTS) === run;
