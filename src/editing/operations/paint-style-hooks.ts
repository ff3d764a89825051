import { isEqual } from '../../base/equal';
import { wrap } from '../../base/plug';
import type { Document } from '../../core/document/document';
import type { DocumentView } from '../../core/document/document-view';
import type { Node, NodePatch, TextNode } from '../../core/document/node';
import type { Paint } from '../../core/document/paint-types';
import type { CharAttrs } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';

/** Style fields to change. `char` applies to text. Null clears a field. */
export type StylePatch = Omit<NodePatch, 'char'> & { char?: Partial<CharAttrs> };

/** The style of an object, a text run or one of several fills and strokes. */
export type Look = Readonly<NodePatch>;

/** Style fields to change, each with a function of its current value. */
export type LookChange = { [K in keyof NodePatch]?: (value: NodePatch[K], look: Look) => NodePatch[K] };

/** Returns the patch of a change, without values that stay the same. */
export function changedLook(look: Look, change: LookChange): NodePatch {
  const edits = Object.entries(change) as [keyof NodePatch, (value: unknown, look: Look) => unknown][];
  return Object.fromEntries(
    edits.flatMap(([key, edit]) => {
      const value = edit(look[key] ?? undefined, look);
      return isEqual(value ?? null, look[key] ?? null) ? [] : [[key, value]];
    }),
  );
}

/**
 * Hooks for features that store paint elsewhere than on the selected nodes. A hook calls the one that it
 * replaces.
 */
export interface PaintStyleHooks {
  /** Returns true if the feature has applied the patch. */
  applyStyle?(editor: Editor, patch: StylePatch, label: string, coalesce?: string | null): boolean;
  /** Returns undefined if the paints of the selected nodes apply. */
  commonStyle?(editor: Editor, key: string): unknown;
  /** Returns true if the feature has made the change. */
  changeEach?(editor: Editor, change: LookChange, label: string, coalesce: string | null): boolean;
  /** Returns the values if they aren't those of the selected nodes. */
  eachValue?(editor: Editor, key: string): readonly unknown[] | undefined;
}

export const paintStyleHooks: PaintStyleHooks = {};

/** Returns the other texts that share their paints with a text, such as linked frames. */
export const sharedPaints: { sharing?(doc: DocumentView, text: TextNode): readonly TextNode[] } = {};

/** Returns a node and all others that share their paints with it. */
export const paintedAlike = (doc: DocumentView, node: Node): readonly Node[] =>
  node.type === 'text' ? [node, ...(sharedPaints.sharing?.(doc, node) ?? [])] : [node];

/** Paints that can be edited on the canvas, one per object. */
export interface EditedPaints {
  nodes: readonly Node[];
  paintOf(node: Node): Paint | null | undefined;
  /** Returns the patch that gives a node another paint. */
  repainted(node: Node, paint: Paint): NodePatch;
}

/** Returns the additional paints of objects, such as further fills, while the controls show one of them. */
export const furtherPaints: { edited?(editor: Editor): EditedPaints | null } = {};

/**
 * Hooks for groups whose visible paints aren't those of their contents. They return false or nothing for
 * other groups.
 */
export const groupPaints: {
  /** Changes the visible style of the group. Runs inside a transaction. */
  restyle?(doc: Document, group: Node, patch: StylePatch): boolean;
  /**
   * Swaps fill and stroke of the group if it has one of each. Returns true for all groups with their own
   * paints. Runs inside a transaction.
   */
  swap?(doc: Document, group: Node): boolean;
  /** Returns an object with the visible style of the group. */
  look?(doc: DocumentView, group: Node): Node | null;
} = {};

/**
 * Lets a feature show and change paint that it stores elsewhere. With `first`, it is asked before the hooks
 * installed earlier. Returns a function that uninstalls it.
 */
export function takeOverPaintStyle(
  feature: PaintStyleHooks & Required<Pick<PaintStyleHooks, 'applyStyle' | 'commonStyle'>>,
  { first = false } = {},
): () => void {
  const inTurn = <F>(earlier: F | undefined, own: F): (F | undefined)[] =>
    first ? [own, earlier] : [earlier, own];
  // By default, features don't support changes of differing values, which then stay unchanged.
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
