import { clamp } from '../../base/numbers';
import { geometricBounds } from '../../core/bounds/node-bounds';
import { pointInRect, rectCenter, rectCorners } from '../../core/bounds/rects';
import { createGroup } from '../../core/document/create-node';
import type { Document } from '../../core/document/document';
import type { BlendMode, GroupNode, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Rect } from '../../core/geometry/types';
import { makeEffect } from '../../core/live/effect-types';
import { expandLiveNode } from '../../core/live/expand-live';
import { dissolve } from '../../editing/operations/grouping';
import { gatherInto } from '../../editing/operations/selected-objects';
import { makeEnvelope, resetWithMesh } from '../envelope/envelope-operations';
import { effectsWithLevel } from './art-light';
import { type Lighting, MOCKUP_LIGHTING_DEFAULTS } from './lighting-options';
import {
  isMockup,
  lightingEffectOf,
  type MockupFit,
  type MockupNode,
  mockupParts,
  mockupQuad,
} from './mockup-records';
import { isConvexQuad, perspectiveMesh, type Quad } from './quad';

/** All functions that change the document must run inside a transaction. */

/** Places objects on a photo. Returns the id of the mockup, or null without a photo or artwork. */
export function makeMockup(editor: Editor, photoId: string, artIds: readonly string[]): string | null {
  const { doc } = editor;
  const photo = doc.get(photoId);
  const art = artIds.filter(id => doc.has(id) && id !== photoId);
  if (photo?.type !== 'image' || !art.length) return null;
  const envelope = makeEnvelope(editor, art, { mode: 'mesh', rows: 1, cols: 1 });
  if (!envelope) return null;
  const quad = startingQuad(geometricBounds(doc, doc.get(envelope)), geometricBounds(doc, photo));
  const mesh = quad && perspectiveMesh(quad);
  const { live } = doc.get(envelope)!;
  doc.update(envelope, {
    name: 'Art',
    effects: [makeEffect('mockupLighting')!],
    ...(mesh && { live: { ...live!, mesh } }),
  });
  const group = createGroup([], { live: { kind: 'mockup', fit: 'perspective' } });
  return gatherInto(editor, group, doc.sortByPaintOrder([photoId, envelope]), [photoId, envelope]);
}

/**
 * Returns the initial corners. Artwork over the photo stays in place. Otherwise it is centered at half the
 * size of the photo.
 */
function startingQuad(art: Rect | null, photo: Rect | null): Quad | null {
  if (!art || !photo) return null;
  const isOver = pointInRect(rectCenter(art), photo);
  if (isOver && art.w > 0 && art.h > 0) return rectCorners(art);
  const ratio = art.w > 0 && art.h > 0 ? art.w / art.h : 1;
  const w = Math.min(photo.w / 2, (photo.h / 2) * ratio);
  const h = w / ratio;
  return rectCorners({ x: photo.x + (photo.w - w) / 2, y: photo.y + (photo.h - h) / 2, w, h });
}

/** Places the artwork on a quad in perspective. Returns false if the quad isn't convex. */
export function setMockupQuad(doc: Document, id: string, quad: readonly { x: number; y: number }[]): boolean {
  const mockup = doc.get(id);
  const art = isMockup(mockup) && mockupParts(doc, mockup).art;
  const mesh = art && isConvexQuad(quad) && perspectiveMesh(quad);
  if (!mesh) return false;
  const { warp: _, top: __, ...live } = art.live;
  doc.update(art.id, { live: { ...live, mode: 'mesh', mesh } });
  setFit(doc, mockup, 'perspective');
  return true;
}

/** Switches between four perspective corners and a free mesh. Keeps the shape of the artwork if possible. */
export function setMockupFit(doc: Document, id: string, fit: MockupFit, { rows = 4, cols = 4 } = {}): void {
  const mockup = doc.get(id);
  const art = isMockup(mockup) && mockupParts(doc, mockup).art;
  if (!art) return;
  if (fit === 'mesh') {
    resetWithMesh(doc, art.id, rows, cols);
    setFit(doc, mockup, 'mesh');
    return;
  }
  const quad = mockupQuad(doc, mockup);
  setFit(doc, mockup, 'perspective');
  if (quad) setMockupQuad(doc, id, quad);
}

function setFit(doc: Document, { id, live }: MockupNode, fit: MockupFit): void {
  if (live.fit !== fit) doc.update(id, { live: { ...live, fit } });
}

export function setMockupLighting(doc: Document, id: string, patch: Partial<Lighting>): void {
  const art = artOf(doc, id);
  if (!art) return;
  const present = lightingEffectOf(art);
  const { hidden, ...values } = { ...(present ?? MOCKUP_LIGHTING_DEFAULTS), ...patch };
  const effect = makeEffect('mockupLighting', hidden ? { ...values, hidden } : values)!;
  const effects = art.effects ?? [];
  doc.update(art.id, {
    effects: present ? effects.map(each => (each === present ? effect : each)) : [...effects, effect],
  });
}

export function setMockupArtPaint(
  doc: Document,
  id: string,
  { opacity, blendMode }: { opacity?: number; blendMode?: BlendMode },
): void {
  const art = artOf(doc, id);
  if (!art) return;
  if (opacity !== undefined) doc.update(art.id, { opacity: clamp(Number(opacity) || 0, 0, 1) });
  if (blendMode !== undefined) doc.update(art.id, { blendMode: blendMode || 'normal' });
}

function artOf(doc: Document, id: string) {
  const mockup = doc.get(id);
  return isMockup(mockup) ? mockupParts(doc, mockup).art : null;
}

/** Replaces a mockup with its photo and the original artwork, and returns their ids. */
export function releaseMockup(doc: Document, id: string): string[] {
  const mockup = doc.get(id);
  if (!isMockup(mockup)) return [];
  const { art } = mockupParts(doc, mockup);
  // Opacity, blend mode and lighting belong to the mockup, not to the artwork.
  if (art) doc.update(art.id, { opacity: 1, blendMode: 'normal', effects: [] });
  return dissolve(doc, [id]).flatMap(child => (isMockupArt(doc.get(child)) ? dissolve(doc, [child]) : child));
}

const isMockupArt = (node: Node | undefined) => node?.live?.kind === 'envelope';

/** Converts a mockup to a plain group with the distorted artwork. Keeps the lighting effect. */
export function expandMockup(doc: Document, id: string): Node | null {
  const mockup = doc.get(id);
  if (!isMockup(mockup)) return null;
  const { art } = mockupParts(doc, mockup);
  if (art) {
    const effects = effectsWithLevel(doc, art);
    const expanded = expandLiveNode(doc, art.id);
    if (expanded?.effects && effects) doc.update(expanded.id, { effects });
  }
  doc.update(id, { live: undefined, name: mockup.name || 'Mockup' } as Partial<GroupNode>);
  return doc.get(id)!;
}
