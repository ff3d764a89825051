import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../../core/document/document-view';
import type { Effect, GroupNode, ImageNode, LiveObject, Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import {
  type EnvelopeMesh,
  type EnvelopeNode,
  isEditingEnvelopeContents,
  isEnvelope,
} from '../envelope/envelope-records';
import { selectedLiveGroups } from '../selected-live-groups';
import { isPerspectiveMesh, meshCorners, type Quad } from './quad';

export type MockupFit = 'perspective' | 'mesh';

/** A group with a photo and, above it, an envelope with the artwork. */
export type MockupNode = GroupNode & { live: LiveObject & { kind: 'mockup'; fit?: MockupFit } };

export interface MockupParts {
  photo: ImageNode | null;
  art: EnvelopeNode | null;
}

export function isMockup(node: Node | null | undefined): node is MockupNode {
  return node?.type === 'group' && node.live?.kind === 'mockup';
}

/** Returns the mockups that are selected or contain the selection, except locked ones. */
export function selectedMockups(editor: Editor | null): MockupNode[] {
  return selectedLiveGroups(editor, isMockup).filter(({ id }) => !editor!.doc.isLocked(id));
}

export function singleSelectedMockup(editor: Editor | null): MockupNode | null {
  const [mockup, ...others] = selectedMockups(editor);
  return others.length ? null : (mockup ?? null);
}

/** Returns the photo and the artwork. Each is null if it was deleted. */
export function mockupParts(doc: DocumentView, mockup: Node): MockupParts {
  const children = (mockup.children ?? []).map(id => doc.get(id));
  const photo = children.find(child => child?.type === 'image');
  return { photo: photo ?? null, art: children.find(isEnvelope) ?? null };
}

export function meshOfArt(art: EnvelopeNode | null): EnvelopeMesh | null {
  return (art?.live.mode === 'mesh' && art.live.mesh) || null;
}

/** Returns the corners of the artwork on the photo. */
export function mockupQuad(doc: DocumentView, mockup: Node): Quad | null {
  const mesh = meshOfArt(mockupParts(doc, mockup).art);
  return mesh && meshCorners(mesh);
}

const straight = new WeakMap<EnvelopeMesh, boolean>();

/** Returns the actual fit: perspective becomes a mesh once the artwork has been distorted by hand. */
export function effectiveMockupFit(doc: DocumentView, mockup: MockupNode): MockupFit {
  if (mockup.live.fit === 'mesh') return 'mesh';
  const mesh = meshOfArt(mockupParts(doc, mockup).art);
  if (!mesh) return 'perspective';
  const known = getOrMake(straight, mesh, () => isPerspectiveMesh(mesh));
  return known ? 'perspective' : 'mesh';
}

/** Returns the corners if they can be dragged. */
export function editableMockupQuad(doc: DocumentView, mockup: Node | null | undefined): Quad | null {
  if (!isMockup(mockup) || effectiveMockupFit(doc, mockup) !== 'perspective') return null;
  return isEditingMockupArt(doc, mockup) ? null : mockupQuad(doc, mockup);
}

export function isEditingMockupArt(doc: DocumentView, mockup: Node): boolean {
  return isEditingEnvelopeContents(mockupParts(doc, mockup).art);
}

export function lightingEffectOf(art: Node | null): Effect | null {
  return art?.effects?.find(({ type }) => type === 'mockupLighting') ?? null;
}
