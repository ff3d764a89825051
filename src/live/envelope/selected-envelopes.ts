import { getOrMake } from '../../base/get-or-make';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { declarePreferences, type Preferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import type { Anchor } from '../../core/geometry/types';
import { selectedObjects } from '../../editing/operations/selected-objects';
import type { WarpOptions } from '../../engines/distortion/effect-options';
import { selectedLiveGroups } from '../selected-live-groups';
import {
  ENVELOPE_OPTION_DEFAULTS,
  type EnvelopeNode,
  type EnvelopeOptions,
  isEnvelope,
  normalizeEnvelopeOptions,
} from './envelope-records';

export interface MeshSettings {
  rows: number;
  cols: number;
  /** Keeps the current shape of the envelope when the mesh changes. */
  maintain: boolean;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /** The values last entered in the dialogs. */
    envelopeWarp: Partial<WarpOptions>;
    envelopeMesh: MeshSettings;
    /** The options of new envelopes. */
    envelopeOptions: Partial<EnvelopeOptions>;
  }
}
declarePreferences({
  envelopeWarp: {},
  envelopeMesh: { rows: 4, cols: 4, maintain: true },
  envelopeOptions: {},
});

/** Returns the unlocked envelopes that are selected or contain selected objects. */
export function selectedEnvelopes(editor: Editor | null): EnvelopeNode[] {
  return selectedLiveGroups(editor, isEnvelope).filter(({ id }) => !editor!.doc.isLocked(id));
}

const opened = new WeakMap<Editor, Set<string>>();

/** The envelopes whose contents were opened in this window, not those opened by other users. */
export function openedIn(editor: Editor): Set<string> {
  return getOrMake(opened, editor, () => new Set());
}

/**
 * Returns the selected envelope, or the one that contains the selection. Returns null if there are several.
 */
export function singleSelectedEnvelope(editor: Editor | null): EnvelopeNode | null {
  const [envelope, ...others] = selectedEnvelopes(editor);
  return others.length ? null : (envelope ?? null);
}

/**
 * Whether the selection consists of envelopes only. Commands then change them instead of creating a new one.
 */
export function allSelectedAreEnvelopes(editor: Editor | null): boolean {
  const top = editor?.topSelection() ?? [];
  return top.length > 0 && top.every(id => isEnvelope(editor!.doc.get(id)));
}

/** Returns the selected objects that can be put into an envelope, from bottom to top. */
export function distortableSelection(editor: Editor | null): string[] {
  if (!editor) return [];
  const { doc } = editor;
  return selectedObjects(editor).filter(id => doc.get(id)!.type !== 'layer' && !doc.isLocked(id));
}

/** Whether the topmost of several selected objects can define the shape of an envelope. */
export function canMakeWithTopObject(editor: Editor | null): boolean {
  const ids = distortableSelection(editor);
  if (ids.length < 2) return false;
  const { doc } = editor!;
  return isUsableTopObject(doc, doc.get(doc.sortByPaintOrder(ids).at(-1)!));
}

/** Whether the outline of an object can define the shape of an envelope. */
export function isUsableTopObject(doc: DocumentView, node: Node | null | undefined): boolean {
  const members = node?.type === 'compound' ? node.children.map(id => doc.get(id)) : [node];
  return members.some(member => member?.type === 'path' && hasWidth(member.anchors));
}

/** Whether an outline is more than a straight line, which would flatten the contents to nothing. */
function hasWidth(anchors: readonly Anchor[]): boolean {
  const places = anchors.flatMap(({ x, y, ix, iy, ox, oy }): [number, number][] => [
    [x - anchors[0].x, y - anchors[0].y],
    [ix - anchors[0].x, iy - anchors[0].y],
    [ox - anchors[0].x, oy - anchors[0].y],
  ]);
  const farthest = Math.max(...places.map(([x, y]) => Math.hypot(x, y)));
  const [farX, farY] = places.find(([x, y]) => Math.hypot(x, y) === farthest) ?? [0, 0];
  return places.some(([x, y]) => Math.abs(x * farY - y * farX) > 1e-3 * farthest * farthest);
}

export function newEnvelopeOptions(prefs: Preferences): EnvelopeOptions {
  return normalizeEnvelopeOptions({ ...ENVELOPE_OPTION_DEFAULTS, ...prefs.get('envelopeOptions') });
}
