import { UserError } from '../../base/user-error';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { clipsItsGroup } from '../../core/document/clipping-path';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { GroupNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Rect } from '../../core/geometry/types';
import { lookOf } from '../../engines/geometry/results';
import type { TraceResult } from '../../engines/tracing/trace-result';
import { promptTitle } from '../service/prompt-text';
import { isClosedShape } from './closed-shapes';
import { type GenerationTarget, generationTarget } from './generation-target';
import { fitMatrix, tracedArtNodes } from './traced-art';

/** Placed art that can be replaced with another variation. */
export type GenerationPlacement = PlacedArt | FilledShape;

interface Placed {
  doc: Document;
  prompt: string;
  result: TraceResult;
  /** Identifies the place. All variations that are swapped in there share it. */
  place: symbol;
}

export interface PlacedArt extends Placed {
  kind: 'art';
  id: string;
  target: GenerationTarget;
  /** The bounding box right after placing. */
  placedBounds: Rect | null;
}

export interface FilledShape extends Placed {
  kind: 'clip';
  clipId: string;
  artId: string;
  shapeId: string;
}

/** Everything placed in each document, since Undo and Redo can restore any of it. */
const placements = new WeakMap<Document, GenerationPlacement[]>();

function kept<P extends GenerationPlacement>(placement: P): P {
  const { doc } = placement;
  placements.set(doc, [...(placements.get(doc) ?? []), placement]);
  return placement;
}

interface PlacingOptions {
  prompt?: string;
  /** The label of the undo step. */
  label?: string;
  /** Whether to select the art. False if that would interrupt the user. */
  select?: boolean;
}

const VECTORS = 'Generate Vectors';

/** Inserts new art at its target, as one undo step. */
function placeGeneratedArt(
  editor: Editor,
  result: TraceResult,
  target: GenerationTarget,
  { prompt = '', label = VECTORS, select = true }: PlacingOptions = {},
): PlacedArt {
  const { doc } = editor;
  return doc.transact(label, () => {
    const id = insertArt(doc, result, target, { name: artName(prompt) });
    if (select) editor.select([id]);
    const placedBounds = geometricBounds(doc, doc.get(id));
    return kept({ kind: 'art', doc, id, target, placedBounds, prompt, result, place: Symbol('place') });
  });
}

/** Places new art for the given objects, or else for the selection. */
export function placedAnew(
  editor: Editor,
  result: TraceResult,
  contentType: string,
  { ids = editor.topSelection(), ...options }: PlacingOptions & { ids?: readonly string[] } = {},
): PlacedArt {
  const place = () => {
    const target = generationTarget(editor, contentType, ids);
    const rect = placeOfArt(editor.doc, ids) ?? target.rect;
    return placeGeneratedArt(editor, result, { ...target, rect }, options);
  };
  return editor.doc.transact(options.label ?? VECTORS, place);
}

/**
 * Returns the rectangle into which a generated object was fitted, adjusted to its current position and size.
 * Returns null for other objects. Fitting to the art's own bounding box would shrink it each time the
 * proportions change.
 */
export function placeOfArt(doc: Document, ids: readonly string[]): Rect | null {
  const [id, ...others] = ids;
  const placement = placements.get(doc)?.find(each => each.kind === 'art' && each.id === id);
  if (placement?.kind !== 'art' || others.length || !doc.has(id)) return null;
  return followed(placement.target.rect, placement.placedBounds, geometricBounds(doc, doc.get(id)));
}

/** Whether the art is still in the document, so that it can be replaced. */
export function placementAlive(placement: GenerationPlacement | null): placement is GenerationPlacement {
  if (!placement) return false;
  const { doc } = placement;
  if (placement.kind === 'art') return doc.has(placement.id);
  return doc.has(placement.clipId) && doc.get(placement.artId)?.parent === placement.clipId;
}

/** Returns the variation that is in the document now. Undo and Redo can change it. */
export function presentPlacement(placement: GenerationPlacement | null): GenerationPlacement | null {
  if (!placement) return null;
  const { doc, place } = placement;
  const present = placements.get(doc)?.filter(each => each.place === place && placementAlive(each));
  return !present?.length || present.includes(placement) ? placement : present[0];
}

/** Replaces a variation with another one. The new one gets its current position, size and appearance. */
export function swapGeneratedArt(
  editor: Editor,
  placement: GenerationPlacement,
  result: TraceResult,
  { label = VECTORS }: Pick<PlacingOptions, 'label'> = {},
): GenerationPlacement {
  if (!placementAlive(placement)) throw new UserError('The generated art is no longer in the document.');
  if (placement.kind === 'clip')
    return placement.doc.transact(label, () => swapShapeFill(editor, placement, result));
  const { doc, id, placedBounds } = placement;
  return doc.transact(label, () => {
    const old = doc.get(id)!;
    const rect = followed(placement.target.rect, placedBounds, geometricBounds(doc, old));
    const place = { parentId: old.parent!, index: doc.get(old.parent!)!.children!.indexOf(id) };
    const target = { ...placement.target, ...place, rect };
    doc.remove(id);
    const next = insertArt(doc, result, target, lookOf(old) as Partial<GroupNode>);
    editor.select([next]);
    const nextBounds = geometricBounds(doc, doc.get(next));
    return kept({ ...placement, id: next, target, placedBounds: nextBounds, result });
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
  { prompt = '', label = 'Generative Shape Fill', select = true }: PlacingOptions = {},
): FilledShape {
  const { doc } = editor;
  const shape = doc.get(shapeId);
  const parent = doc.parentOf(shapeId);
  if (!shape || !parent || !isClosedShape(shape)) throw new UserError('Select a closed shape to fill.');
  return doc.transact(label, () => {
    const clip = createGroup([], { clip: true, name: fillName(prompt) });
    doc.insert(clip, parent.id, parent.children!.indexOf(shapeId));
    const artId = coverShape(doc, clip.id, geometricBounds(doc, shape), result, { name: artName(prompt) });
    const clippingId = clipsItsGroup(doc, shapeId) ? copyInto(doc, shapeId, clip.id) : shapeId;
    doc.move(clippingId, clip.id);
    doc.update(clippingId, { fill: null, stroke: null, ...(shape.appearance && { appearance: undefined }) });
    if (select) editor.select([clip.id]);
    const ids = { clipId: clip.id, artId, shapeId: clippingId };
    return kept({ kind: 'clip', doc, ...ids, prompt, result, place: Symbol('place') });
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
  return kept({ ...placement, artId: next, result });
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
