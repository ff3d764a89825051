import { deepEqual } from '../base/equal';
import { roundTo } from '../base/numbers';
import { UserError } from '../base/user-error';
import { liveShapeTransform } from '../core/bounds/transform-live-shape';
import type { Document } from '../core/document/document';
import type { DocumentChange } from '../core/document/document-tree';
import type { Node, NodePatch, PathNode, StyleFields } from '../core/document/node';
import { STYLE_KEYS } from '../core/document/node-defaults';
import type { Editor } from '../core/editor/editor';
import { transformAnchors } from '../core/geometry/curves';
import { translateMatrix } from '../core/geometry/matrix';
import type { Point } from '../core/geometry/types';
import { firstSelectedObject, selectSameCandidates } from '../editing/operations/select-same';
import { looksSame } from '../effects/styles/looks-same';
import { transformPaint } from '../engines/paint/transform-paint';
import type { App } from '../shell/app/app';
import { compoundMembers, isSameShape, type ShapeSignature, shapeSignature } from './same-shape';

/**
 * Edits matching objects together. Changes to the outline or style of one are applied to all others within
 * the same transaction, so they are one undo step. Each object keeps its position.
 */
export class GlobalEdit {
  readonly editor: Editor;
  private readonly app: App;
  private readonly members = new Map<string, MemberState>();
  /** The member that each path belongs to. */
  private readonly owners = new Map<string, string>();
  private isPropagating = false;
  private readonly undos: (() => void)[];

  constructor(app: App, editor: Editor, members: readonly Node[]) {
    this.app = app;
    this.editor = editor;
    for (const { id } of members) this.look(id);
    this.undos = [
      editor.doc.on('change', change => this.follow(change)),
      app.on('active-editor', () => this.stop()),
      app.on('closed', closed => closed === editor && this.stop()),
    ];
  }

  stop(): void {
    if (this.app.globalEdit !== this) return;
    this.app.globalEdit = null;
    for (const undo of this.undos) undo();
    this.app.notify('Global edit stopped.', { polite: true });
  }

  private follow({ ids, structural }: DocumentChange): void {
    if (this.isPropagating) return;
    const { doc } = this.editor;
    const touched = new Set<string>();
    for (const id of ids) {
      const member = this.members.has(id) ? id : this.owners.get(id);
      if (member !== undefined) touched.add(member);
    }
    if (doc.tx) {
      const changed = new Set([...touched].filter(id => this.hasChanged(id)));
      if (changed.size) this.propagate(doc, changed);
    } else if (structural) this.forgetDeleted();
    for (const id of touched) if (doc.has(id)) this.look(id);
  }

  /** Removes deleted members. Called after the transaction, because during it they may be restored. */
  private forgetDeleted(): void {
    for (const id of this.members.keys()) if (!this.editor.doc.has(id)) this.members.delete(id);
    if (this.members.size < 2) this.stop();
  }

  private hasChanged(id: string): boolean {
    const { doc } = this.editor;
    const { node, paths } = this.members.get(id)!;
    return doc.get(id) !== node || paths.some(path => doc.get(path.id) !== path);
  }

  /** Stores the current state of a member. */
  private look(id: string): MemberState {
    const { doc } = this.editor;
    const state = memberState(doc, doc.get(id)!);
    this.members.set(id, state);
    for (const path of state.paths) this.owners.set(path.id, id);
    return state;
  }

  /**
   * Applies the change of a member to all others. If several were changed together, the first one is used.
   */
  private propagate(doc: Document, edited: ReadonlySet<string>): void {
    const [id] = edited;
    const before = this.members.get(id)!;
    const node = doc.get(id);
    if (!node) return;
    const changed = memberState(doc, node);
    const isReshaped = !!changed.shape && !isSameShape(before.shape, changed.shape);
    const isRestyled = !isSameStyle(before, changed) || !hasPaintsInPlace(before, changed);
    if (!isReshaped && !isRestyled) return;
    const origin = edited.size > 1 ? originInPlace(before, changed) : before.origin;
    this.isPropagating = true;
    try {
      for (const [otherId, other] of this.members) {
        if (edited.has(otherId) || !doc.has(otherId)) continue;
        if (isReshaped) reshape(doc, other, changed, origin);
        if (isRestyled) restyle(doc, this.look(otherId), changed);
        this.look(otherId);
      }
    } finally {
      this.isPropagating = false;
    }
  }
}

/** The last known state of a member. */
interface MemberState {
  node: Node;
  paths: readonly PathNode[];
  shape: ShapeSignature | null;
  /** The first anchor, used as the member's position. */
  origin: Point;
}

function memberState(doc: Document, node: Node): MemberState {
  const paths = compoundMembers(doc, node);
  const origin = paths[0]?.anchors[0] ?? { x: 0, y: 0 };
  return { node, paths, shape: shapeSignature(doc, node), origin };
}

/**
 * Returns the reference point of a member that was changed with others. It moves with the member's center,
 * because scaling or rotating several objects also changes their positions, which other members must not
 * follow. If any anchor stayed in place, only the outline was edited and the point doesn't move.
 */
function originInPlace(before: MemberState, changed: MemberState): Point {
  const [old, now] = [before, changed].map(({ paths }) => paths.flatMap(({ anchors }) => anchors));
  const hasStayed = old.some(({ x, y }, i) => now[i]?.x === x && now[i].y === y);
  if (old.length !== now.length || hasStayed) return before.origin;
  const { x, y } = before.origin;
  const way = (axis: 'x' | 'y') =>
    now.reduce((sum, anchor, i) => sum + anchor[axis] - old[i][axis], 0) / now.length;
  return { x: x + way('x'), y: y + way('y') };
}

/** Applies the outlines of `model` to a member, relative to its own position. */
function reshape(doc: Document, member: MemberState, model: MemberState, origin: Point): void {
  const shift = shiftBetween(origin, member.origin);
  member.paths.forEach(({ id }, i) => {
    const path = model.paths[i];
    if (!path) return;
    const { anchors, closed, frameAngle } = path;
    const shape = liveShapeTransform(path.shape, shift);
    doc.update(id, { anchors: transformAnchors(anchors, shift), closed, frameAngle, shape });
  });
}

/** Applies the style of another member. Gradients and patterns keep their position relative to the object. */
function restyle(doc: Document, member: MemberState, { node, origin }: MemberState): void {
  const shift = shiftBetween(origin, member.origin);
  doc.update(member.node.id, {
    ...(Object.fromEntries(STYLE_KEYS.map(key => [key, node[key]])) as NodePatch),
    fill: transformPaint(node.fill, shift),
    stroke: transformPaint(node.stroke, shift),
  });
}

const shiftBetween = (from: Point, to: Point) => translateMatrix(to.x - from.x, to.y - from.y);

function isSameStyle(a: MemberState, b: MemberState): boolean {
  return STYLE_KEYS.every(key => looksSame(key, styleValue(a, key), styleValue(b, key)));
}

/**
 * Returns whether gradients and patterns have the same position on both objects. `isSameStyle` ignores that.
 */
function hasPaintsInPlace(a: MemberState, b: MemberState): boolean {
  return (['fill', 'stroke'] as const).every(key => deepEqual(styleValue(a, key), styleValue(b, key)));
}

/** Returns a style value that is independent of the object's position. */
function styleValue({ node, origin }: MemberState, key: keyof StyleFields): unknown {
  if (key !== 'fill' && key !== 'stroke') return node[key];
  const paint = node[key];
  const moved = transformPaint(paint, translateMatrix(-origin.x, -origin.y));
  if (!moved || moved === paint) return paint;
  const round = (_: string, value: unknown) => (typeof value === 'number' ? roundTo(value, 6) : value);
  return JSON.parse(JSON.stringify(moved, round));
}

/**
 * Starts a global edit with all objects that have the outline and style of the selected one. This includes
 * objects outside an isolated group.
 */
export function startGlobalEdit(editor: Editor, app: App): void {
  const { doc } = editor;
  const object = firstSelectedObject(editor);
  const wanted = object && memberState(doc, object);
  if (!wanted?.shape) throw new UserError('Select a path or compound path to start a global edit.');
  const members = selectSameCandidates({ doc, isolation: null }).filter(node => {
    if (node === object) return true;
    if (node.type !== object!.type || !isSameShape(shapeSignature(doc, node), wanted.shape)) return false;
    return isSameStyle(memberState(doc, node), wanted);
  });
  if (members.length < 2) throw new UserError('No other objects match the selected object.');
  app.globalEdit?.stop();
  app.globalEdit = new GlobalEdit(app, editor, members);
  editor.select(members.flatMap(({ id }) => (editor.inIsolation(id) ? id : [])));
  const message = `Editing ${members.length} matching objects together. Choose Stop Global Edit when done.`;
  app.notify(message, { timeout: 5000 });
}
