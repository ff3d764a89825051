import { isEqual } from '../../base/equal';
import { wrap } from '../../base/plug';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, NodePatch, TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { CharAttrs } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';

/** Style fields to change; `char` is for text. A key with null clears the field. */
export type StylePatch = Omit<NodePatch, 'char'> & { char?: Partial<CharAttrs> };

/** How an object, a stretch of text or one of several fills and strokes looks. */
export type Look = Readonly<NodePatch>;

/** Style fields to change, each by the value that is there. */
export type LookChange = { [K in keyof NodePatch]?: (value: NodePatch[K], look: Look) => NodePatch[K] };

/** The values that a change makes anew, without those that stay as they are. */
export function changedLook(look: Look, change: LookChange): NodePatch {
  const edits = Object.entries(change) as [keyof NodePatch, (value: unknown, look: Look) => unknown][];
  return Object.fromEntries(
    edits.flatMap(([key, edit]) => {
      const value = edit(look[key] ?? undefined, look);
      return isEqual(value ?? null, look[key] ?? null) ? [] : [[key, value]];
    }),
  );
}

/** Where paint doesn't live on the selected nodes, a feature takes over here and calls the handler that it found. */
export interface PaintStyleHooks {
  /** Answers true when it has applied the patch itself. */
  applyStyle?(editor: Editor, patch: StylePatch, label: string, coalesce?: string | null): boolean;
  /** `undefined` leaves the answer to the selected nodes. */
  commonStyle?(editor: Editor, key: string): unknown;
  /** Answers true when it has changed each of several looks by itself. */
  changeEach?(editor: Editor, change: LookChange, label: string, coalesce: string | null): boolean;
  /** The single values, where these aren't those of the selected nodes. */
  eachValue?(editor: Editor, key: string): readonly unknown[] | undefined;
}

export const paintStyleHooks: PaintStyleHooks = {};

/** Texts whose letters are seen in one paint: the frames of a story answer each other. */
export const sharedPaints: { sharing?(doc: DocumentView, text: TextNode): readonly TextNode[] } = {};

/** An object with all others whose letters are seen in its paints. */
export const paintedAlike = (doc: DocumentView, node: Node): readonly Node[] =>
  node.type === 'text' ? [node, ...(sharedPaints.sharing?.(doc, node) ?? [])] : [node];

/** The paints that are edited where they are seen: one of each object. */
export interface EditedPaints {
  nodes: readonly Node[];
  paintOf(node: Node): Paint | null | undefined;
  /** The change that gives a node another one. */
  repainted(node: Node, paint: Paint): NodePatch;
}

/** A feature answers paints that objects have beside their own two, while the controls show one of these. */
export const furtherPaints: { edited?(editor: Editor): EditedPaints | null } = {};

/** Groups that show other paints than the objects in them have. Others answer false, or nothing. */
export const groupPaints: {
  /** Gives all that is seen of the group another look, inside a transaction. */
  restyle?(doc: Document, group: Node, patch: StylePatch): boolean;
  /** Exchanges its fill and stroke, inside a transaction, where it has one of each. True for every such group. */
  swap?(doc: Document, group: Node): boolean;
  /** An object that looks as the group does. */
  look?(doc: DocumentView, group: Node): Node | null;
} = {};

/**
 * Has a feature show and change the paint that it keeps elsewhere. The `first` are asked before all that took over
 * earlier, the others after them. Answers how to take it out again.
 */
export function takeOverPaintStyle(
  feature: PaintStyleHooks & Required<Pick<PaintStyleHooks, 'applyStyle' | 'commonStyle'>>,
  { first = false } = {},
): () => void {
  const inTurn = <F>(earlier: F | undefined, own: F): (F | undefined)[] =>
    first ? [own, earlier] : [earlier, own];
  // Most such features know no single values: where they differ, they stay.
  const { eachValue, changeEach = isOfFeature } = feature;
  function isOfFeature(editor: Editor, change: LookChange): boolean {
    return Object.keys(change).some(key => feature.commonStyle(editor, key) !== undefined);
  }
  const undo = [
    wrap(paintStyleHooks, 'applyStyle', earlier => (...patch) => {
      const [before, after] = inTurn(earlier, feature.applyStyle);
      return !!before?.(...patch) || !!after?.(...patch);
    }),
    wrap(paintStyleHooks, 'commonStyle', earlier => (...asked) => {
      const [before, after] = inTurn(earlier, feature.commonStyle);
      const answer = before?.(...asked);
      return answer === undefined ? after?.(...asked) : answer;
    }),
    wrap(
      paintStyleHooks,
      'changeEach',
      earlier =>
        (...change) =>
          changeEach(...change) || !!earlier?.(...change),
    ),
    wrap(
      paintStyleHooks,
      'eachValue',
      earlier =>
        (...asked) =>
          eachValue?.(...asked) ?? earlier?.(...asked),
    ),
  ];
  return () => {
    for (const take of undo) take();
  };
}
