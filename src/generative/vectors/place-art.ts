import { UserError } from '../../base/user-error';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { clipsItsGroup } from '../../core/document/clipping-path';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { GroupNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Rect } from '../../core/geometry/types';
import { lookOf } from '../../editing/operations/results';
import type { TraceResult } from '../../engines/tracing/trace-result';
import { promptTitle } from '../service/prompt-text';
import { isClosedShape } from './closed-shapes';
import type { GenerationTarget } from './generation-target';
import { fitMatrix, tracedArtNodes } from './traced-art';

/** Placed art that can be replaced with another variation. */
export type GenerationPlacement = PlacedArt | FilledShape;

export interface PlacedArt {
  kind: 'art';
  doc: Document;
  id: string;
  target: GenerationTarget;
  /** The bounding box right after placing. */
  placedBounds: Rect | null;
}

export interface FilledShape {
  kind: 'clip';
  doc: Document;
  clipId: string;
  artId: string;
  shapeId: string;
}

interface PlacingOptions {
  prompt: string;
  /** Whether to select the art. False if the user has selected something else meanwhile. */
  select?: boolean;
}

const VECTORS = 'Generate Vectors';

/** Inserts new art at its target, as one undo step. */
export function placeGeneratedArt(
  editor: Editor,
  result: TraceResult,
  target: GenerationTarget,
  { prompt, select = true }: PlacingOptions,
): PlacedArt {
  const { doc } = editor;
  return doc.transact(VECTORS, () => {
    const id = insertArt(doc, result, target, { name: artName(prompt) });
    if (select) editor.select([id]);
    return { kind: 'art', doc, id, target, placedBounds: geometricBounds(doc, doc.get(id)) };
  });
}

/** Whether the art is still in the document, so that it can be replaced. */
export function placementAlive(placement: GenerationPlacement | null): placement is GenerationPlacement {
  if (!placement) return false;
  const { doc } = placement;
  if (placement.kind === 'art') return doc.has(placement.id);
  return doc.has(placement.clipId) && doc.get(placement.artId)?.parent === placement.clipId;
}

/** Replaces a variation with another one. The new one gets its current position, size and appearance. */
export function swapGeneratedArt(
  editor: Editor,
  placement: GenerationPlacement,
  result: TraceResult,
): GenerationPlacement {
  if (!placementAlive(placement)) throw new UserError('The generated art is no longer in the document.');
  if (placement.kind === 'clip')
    return placement.doc.transact(VECTORS, () => swapShapeFill(editor, placement, result));
  const { doc, id, placedBounds } = placement;
  return doc.transact(VECTORS, () => {
    const old = doc.get(id)!;
    const rect = followed(placement.target.rect, placedBounds, geometricBounds(doc, old));
    const place = { parentId: old.parent!, index: doc.get(old.parent!)!.children!.indexOf(id) };
    const target = { ...placement.target, ...place, rect };
    doc.remove(id);
    const next = insertArt(doc, result, target, lookOf(old) as Partial<GroupNode>);
    editor.select([next]);
    return { ...placement, id: next, target, placedBounds: geometricBounds(doc, doc.get(next)) };
  });
}

/** Transforms a rectangle in the same way as its content has moved and scaled. */
function followed(target: Rect, placed: Rect | null, current: Rect | null): Rect {
  if (!placed?.w || !placed.h || !current) return target;
  const [scaleX, scaleY] = [current.w / placed.w, current.h / placed.h];
  return {
    x: current.x + (target.x - placed.x) * scaleX,
    y: current.y + (target.y - placed.y) * scaleY,
    w: target.w * scaleX,
    h: target.h * scaleY,
  };
}

/** Fills a closed shape with art, using the shape as a clipping path. */
export function fillShapeWithArt(
  editor: Editor,
  shapeId: string,
  result: TraceResult,
  { prompt, select = true }: PlacingOptions,
): FilledShape {
  const { doc } = editor;
  const shape = doc.get(shapeId);
  const parent = doc.parentOf(shapeId);
  if (!shape || !parent || !isClosedShape(shape)) throw new UserError('Select a closed shape to fill.');
  return doc.transact('Generative Shape Fill', () => {
    const clip = createGroup([], { clip: true, name: fillName(prompt) });
    doc.insert(clip, parent.id, parent.children!.indexOf(shapeId));
    const artId = coverShape(doc, clip.id, geometricBounds(doc, shape), result, { name: artName(prompt) });
    const clippingId = clipsItsGroup(doc, shapeId) ? copyInto(doc, shapeId, clip.id) : shapeId;
    doc.move(clippingId, clip.id);
    doc.update(clippingId, { fill: null, stroke: null, ...(shape.appearance && { appearance: undefined }) });
    if (select) editor.select([clip.id]);
    return { kind: 'clip', doc, clipId: clip.id, artId, shapeId: clippingId };
  });
}

/** Copies the shape. A shape that is already a clipping path must remain one. */
function copyInto(doc: Document, id: string, parentId: string): string {
  const { node, descendants } = doc.cloneSubtree(id);
  return doc.insert(node, parentId, Number.POSITIVE_INFINITY, descendants).id;
}

/** Replaces the art in a filled shape, inside a transaction. */
function swapShapeFill(editor: Editor, placement: FilledShape, result: TraceResult): FilledShape {
  const { doc, clipId, artId, shapeId } = placement;
  const old = doc.get(artId)!;
  const index = doc.get(clipId)!.children!.indexOf(artId);
  const rect = geometricBounds(doc, doc.get(shapeId) ?? doc.get(clipId));
  doc.remove(artId);
  const next = coverShape(doc, clipId, rect, result, lookOf(old) as Partial<GroupNode>, index);
  editor.select([clipId]);
  return { ...placement, artId: next };
}

function coverShape(
  doc: Document,
  parentId: string,
  bounds: Rect | null,
  result: TraceResult,
  look: Partial<GroupNode>,
  index = 0,
): string {
  const rect = bounds ?? { x: 0, y: 0, w: 1, h: 1 };
  return insertArt(doc, result, { rect, mode: 'cover', parentId, index }, look);
}

function insertArt(
  doc: Document,
  result: TraceResult,
  { rect, mode, parentId, index }: GenerationTarget,
  look: Partial<GroupNode>,
): string {
  const { node, descendants } = tracedArtNodes(result, fitMatrix(result, rect, mode), look);
  return doc.insert(node, parentId, index, descendants).id;
}

const artName = (prompt: string): string => `Generated: ${promptTitle(prompt, 32)}`;
const fillName = (prompt: string): string => `Shape Fill: ${promptTitle(prompt, 28)}`;
