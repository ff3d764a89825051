import type { Document } from '../core/document/document';
import type { DocumentView } from '../core/document/document-view';
import { lastingFieldsOf, renamedTo } from '../core/document/in-place-of';
import type { Node, NodePatch } from '../core/document/node';
import {
  isInstance,
  makeInstance,
  type SymbolDefinition,
  type SymbolInstance,
} from '../core/document/symbol-records';
import { applyMatrix, multiplyMatrix, translateMatrix } from '../core/geometry/matrix';
import type { Matrix, Point } from '../core/geometry/types';
import { expandLiveNode } from '../core/live/expand-live';
import { symbolBounds } from './model/symbol-bounds';
import { refuseInItself } from './model/symbol-dependencies';
import { getSymbol } from './model/symbol-store';

/**
 * Returns the transform that places a symbol's registration point at a position. The artwork of symbols that
 * are aligned to the pixel grid starts at whole points there.
 */
export function instanceTransformAt(
  doc: DocumentView,
  definition: SymbolDefinition,
  x: number,
  y: number,
): Matrix {
  const { reg, pixelAlign } = definition.symbolDef;
  const [dx, dy] = [x - reg.x, y - reg.y];
  const art = pixelAlign ? symbolBounds(doc, definition) : null;
  if (!art) return translateMatrix(dx, dy);
  return translateMatrix(Math.round(art.x + dx) - art.x, Math.round(art.y + dy) - art.y);
}

/** Inserts an instance with its registration point at a position. Must run inside a transaction. */
export function placeInstance(
  doc: Document,
  symbolId: string,
  parentId: string,
  x: number,
  y: number,
  index?: number,
): SymbolInstance | null {
  const definition = getSymbol(doc, symbolId);
  if (!definition) return null;
  const instance = makeInstance(symbolId, instanceTransformAt(doc, definition, x, y));
  refuseInItself(doc, [instance]);
  return doc.insert(instance, parentId, index) as SymbolInstance;
}

/** Returns the position of the registration point that centers the artwork at a point. */
export function centeredAt(doc: DocumentView, definition: SymbolDefinition, at: Point): Point {
  const art = symbolBounds(doc, definition);
  const { reg } = definition.symbolDef;
  if (!art) return at;
  return { x: at.x + reg.x - art.x - art.w / 2, y: at.y + reg.y - art.y - art.h / 2 };
}

export function instanceRegistrationPoint(doc: DocumentView, instance: SymbolInstance): Point {
  const { x, y } = getSymbol(doc, instance.symbol)?.symbolDef.reg ?? { x: 0, y: 0 };
  return applyMatrix(instance.transform, x, y);
}

/**
 * Returns the patch that removes rotation, scale and shear from an instance and keeps its registration point.
 * Null if the symbol is missing.
 */
export function resetInstanceTransform(doc: DocumentView, instance: SymbolInstance): NodePatch | null {
  const definition = getSymbol(doc, instance.symbol);
  if (!definition) return null;
  const { x, y } = instanceRegistrationPoint(doc, instance);
  const { reg } = definition.symbolDef;
  return { transform: translateMatrix(x - reg.x, y - reg.y), frameAngle: undefined };
}

/**
 * Returns the patch that assigns another symbol to an instance and keeps its registration point. Null if the
 * symbol is missing.
 */
export function replaceSymbolPatch(
  doc: DocumentView,
  instance: SymbolInstance,
  symbolId: string,
): NodePatch | null {
  const definition = getSymbol(doc, symbolId);
  if (!definition) return null;
  const next = definition.symbolDef.reg;
  const old = getSymbol(doc, instance.symbol)?.symbolDef.reg ?? next;
  return {
    symbol: symbolId,
    transform: multiplyMatrix(instance.transform, translateMatrix(old.x - next.x, old.y - next.y)),
    overrides: undefined,
  };
}

/**
 * Replaces an instance with plain artwork and returns it: a group, or a single object if no group is needed.
 */
export function breakInstanceLink(doc: Document, id: string): Node | null {
  const instance = doc.get(id);
  if (!isInstance(instance)) return null;
  const group = expandLiveNode(doc, id);
  const { opacity = 1, blendMode = 'normal', effects, name, opacityMask } = instance;
  const isBare = opacity >= 1 && blendMode === 'normal' && !effects?.length && !name && !opacityMask;
  if (
    group?.children?.length !== 1 ||
    !isBare ||
    group.textWrap ||
    Object.keys(lastingFieldsOf(group)).length
  )
    return group;
  const [only] = group.children;
  const parent = doc.parentOf(group.id)!;
  doc.move(only, parent.id, parent.children!.indexOf(group.id));
  doc.remove(group.id);
  return renamedTo(doc, id, doc.get(only)!);
}
