import { paintsInPlace } from '../../core/bounds/paints-in-place';
import { isPathOrCompound } from '../../core/document/appearance';
import { createGroup, createPath } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import { expandLiveNode } from '../../core/live/expand-live';
import { hasPathEffectType } from '../../core/live/path-effect-registry';
import { placeAbove } from '../../editing/gestures/placement';
import { dissolve } from '../../editing/operations/grouping';
import { gatherInto, removeObject } from '../../editing/operations/selected-objects';
import { DEFAULT_WARP, type WarpOptions } from '../../engines/distortion/effect-options';
import { normalizeWarp } from '../../engines/distortion/warp';
import { makeMeshNode } from '../../engines/mesh/mesh-node';
import { envelopeContentsBounds } from './envelope-artwork';
import { envelopeFrame } from './envelope-mapping';
import { envelopeOutline, flatEnvelopeMesh, meshFromWarp, regridEnvelopeMesh } from './envelope-meshes';
import {
  type EnvelopeMesh,
  type EnvelopeNode,
  type EnvelopeOptions,
  type EnvelopeRecord,
  isEnvelope,
  normalizeEnvelopeOptions,
} from './envelope-records';
import { isUsableTopObject } from './selected-envelopes';
import { meshFromTopObject, topObjectAnchors } from './top-object';

/** The functions that change the document must run inside a transaction. */

/** The fill of the shape that is left when an envelope is released. */
const ENVELOPE_RELEASE_COLOR = '#d4d4d4';

export interface MakeEnvelopeOptions {
  /** With `top`, the topmost object defines the shape and is removed. */
  mode?: 'warp' | 'mesh' | 'top';
  warp?: Partial<WarpOptions>;
  rows?: number;
  cols?: number;
  options?: Partial<EnvelopeOptions>;
}

/**
 * Creates an envelope at the position of the topmost object. Returns its id, or null if it can't be created.
 */
export function makeEnvelope(
  editor: Editor,
  ids: readonly string[],
  { mode = 'warp', warp = DEFAULT_WARP, rows = 4, cols = 4, options }: MakeEnvelopeOptions = {},
): string | null {
  const { doc } = editor;
  const objects = doc.sortByPaintOrder(ids).filter(id => doc.has(id) && doc.get(id)!.type !== 'layer');
  if (!objects.length) return null;
  const top = mode === 'top' ? objects.at(-1)! : null;
  const contents = top ? objects.slice(0, -1) : objects;
  const envelope = createGroup([]) as EnvelopeNode;
  envelope.live = { kind: 'envelope', mode: 'warp', options: normalizeEnvelopeOptions(options) };
  if (mode === 'warp') envelope.live.warp = normalizeWarp(warp);
  else {
    const mesh = top
      ? topObjectMesh(doc, top)
      : meshAround(doc, { ...envelope, children: contents }, rows, cols);
    if (!mesh || !contents.length) return null;
    Object.assign(envelope.live, { mode: 'mesh', mesh }, top && { top: true });
  }
  keepPaintPlaces(doc, contents);
  const id = gatherInto(editor, envelope, objects, contents);
  if (top) removeObject(editor, top);
  return id;
}

/** Fixes gradients in place on paths with path effects. Otherwise the effects would move them. */
function keepPaintPlaces(doc: Document, ids: readonly string[]): void {
  for (const node of ids.flatMap(id => [doc.get(id)!, ...doc.descendants(id)]))
    if (isPathOrCompound(node) && node.effects.some(({ type, hidden }) => !hidden && hasPathEffectType(type)))
      doc.update(node.id, paintsInPlace(doc, node));
}

/** Changes the distortion of an envelope to a warp. */
export function resetWithWarp(doc: Document, id: string, warp: Partial<WarpOptions>): void {
  const envelope = doc.get(id);
  if (!isEnvelope(envelope)) return;
  const { mesh: _, top: __, ...live } = envelope.live;
  updateEnvelope(doc, id, { ...live, mode: 'warp', warp: normalizeWarp(warp) });
}

/**
 * Changes the distortion of an envelope to a mesh. Keeps the current shape, or removes the distortion if
 * `maintain` is false.
 */
export function resetWithMesh(
  doc: Document,
  id: string,
  rows: number,
  cols: number,
  { maintain = true }: { maintain?: boolean } = {},
): void {
  const envelope = doc.get(id);
  const bounds = isEnvelope(envelope) && envelopeContentsBounds(doc, envelope);
  if (!bounds) return;
  const frame = envelopeFrame(envelope);
  const { warp, mesh: before, top, ...live } = envelope.live;
  const mesh = !maintain
    ? flatEnvelopeMesh(bounds, rows, cols, frame)
    : live.mode === 'mesh' && before
      ? regridEnvelopeMesh(before, rows, cols)
      : meshFromWarp(warp, bounds, rows, cols, frame);
  updateEnvelope(doc, id, { ...live, mode: 'mesh', mesh, ...(top && mesh === before && { top }) });
}

export function setEnvelopeOptions(doc: Document, id: string, change: Partial<EnvelopeOptions>): void {
  const envelope = doc.get(id);
  if (!isEnvelope(envelope)) return;
  const options = normalizeEnvelopeOptions({ ...envelope.live.options, ...change });
  updateEnvelope(doc, id, { ...envelope.live, options });
}

/** Replaces the mesh of an envelope. */
export function setEnvelopeMesh(doc: Document, id: string, mesh: EnvelopeMesh): void {
  const envelope = doc.get(id);
  if (isEnvelope(envelope)) updateEnvelope(doc, id, { ...envelope.live, mesh });
}

export function setEditingContents(doc: Document, id: string, on: boolean): void {
  const envelope = doc.get(id);
  if (!isEnvelope(envelope)) return;
  const { editing: _, ...live } = envelope.live;
  updateEnvelope(doc, id, on ? { ...live, editing: 'contents' } : live);
}

/** Replaces an envelope with its undistorted contents and its shape in front. Returns all ids. */
export function releaseEnvelope(doc: Document, id: string): string[] {
  const envelope = doc.get(id);
  if (!isEnvelope(envelope)) return [];
  const { live } = envelope;
  const outline = envelopeOutline(live, envelopeContentsBounds(doc, envelope));
  const freed = dissolve(doc, [id]);
  const place = freed.length && outline ? placeAbove(doc, freed.at(-1)!) : null;
  if (!place || !outline) return freed;
  const { mesh, top } = live;
  const fill = { type: 'solid' as const, color: ENVELOPE_RELEASE_COLOR };
  const shape =
    live.mode === 'mesh' && mesh && !top && mesh.rows * mesh.cols > 1
      ? makeMeshNode(
          mesh.rows,
          mesh.cols,
          mesh.points.map(point => ({ ...point, c: ENVELOPE_RELEASE_COLOR, a: 1 })),
        )
      : createPath(outline, true, { fill, stroke: null, strokeWidth: 0 });
  return [...freed, doc.insert(shape, place.parentId, place.index).id];
}

/** Replaces an envelope with its distorted artwork and returns the id of the group that contains it. */
export function expandEnvelope(doc: Document, id: string): string | null {
  return expandLiveNode(doc, id)?.id ?? null;
}

function updateEnvelope(doc: Document, id: string, live: EnvelopeRecord): void {
  doc.update(id, { live });
}

function topObjectMesh(doc: Document, id: string): EnvelopeMesh | null {
  const anchors = isUsableTopObject(doc, doc.get(id)) ? topObjectAnchors(doc, doc.get(id)) : null;
  return anchors && meshFromTopObject(anchors);
}

/** Creates a flat mesh around objects. Returns null if they have no bounds. */
function meshAround(doc: Document, envelope: EnvelopeNode, rows: number, cols: number): EnvelopeMesh | null {
  const bounds = envelopeContentsBounds(doc, envelope);
  return bounds && flatEnvelopeMesh(bounds, rows, cols);
}
