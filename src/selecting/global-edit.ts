import { isEqual } from '../base/equal';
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
import { buildElement } from '../shell/ui/build-element';
import { isCanvasOrNowhere } from '../shell/ui/is-canvas-or-nowhere';
import { iconButton } from '../shell/ui/small-controls';
import { topDialog } from '../shell/ui/top-dialog';
import './global-edit.css';
import { compoundMembers, isSameShape, type ShapeSignature, shapeSignature } from './same-shape';

/**
 * Objects that are edited together: what is done to the outline or the style of one is done to all others while the
 * user's own transaction is open, so that it is one undo step. Where each of them stands is its own matter.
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
    const bar = this.buildBar(members.length);
    const onKeyDown = (event: KeyboardEvent) => this.onKeyDown(event);
    app.isolationBar.after(bar);
    document.addEventListener('keydown', onKeyDown, { signal: app.ended });
    this.undos = [
      editor.doc.on('change', change => this.follow(change)),
      app.on('active-editor', () => this.stop()),
      app.on('closed', closed => closed === editor && this.stop()),
      () => bar.remove(),
      () => document.removeEventListener('keydown', onKeyDown),
    ];
  }

  stop(): void {
    if (this.app.globalEdit !== this) return;
    this.app.globalEdit = null;
    for (const undo of this.undos) undo();
    this.app.notify('Global edit stopped.', { polite: true });
  }

  /** Nobody recolours eight cards who means one: what goes on stays in sight. */
  private buildBar(count: number): HTMLElement {
    return buildElement(
      'div.isolation-bar.global-edit-bar',
      { role: 'toolbar', 'aria-label': 'Global edit' },
      iconButton('chevron-left', 'Stop Global Edit', () => this.stop(), { shortcut: 'Esc' }),
      buildElement('span', `Editing ${count} matching objects together`),
    );
  }

  /** Escape ends it, unless it has something else to end. */
  private onKeyDown(event: KeyboardEvent): void {
    const { isolation, textEdit } = this.editor;
    if (event.key !== 'Escape' || event.defaultPrevented || isolation || textEdit) return;
    if (this.app.input.active || !isCanvasOrNowhere(event.target) || topDialog()) return;
    event.preventDefault();
    this.stop();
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

  /** What a transaction has removed may still come back; only its end is final. */
  private forgetDeleted(): void {
    for (const id of this.members.keys()) if (!this.editor.doc.has(id)) this.members.delete(id);
    if (this.members.size < 2) this.stop();
  }

  private hasChanged(id: string): boolean {
    const { doc } = this.editor;
    const { node, paths } = this.members.get(id)!;
    return doc.get(id) !== node || paths.some(path => doc.get(path.id) !== path);
  }

  /** Remembers a member as it is now. */
  private look(id: string): MemberState {
    const { doc } = this.editor;
    const state = memberState(doc, doc.get(id)!);
    this.members.set(id, state);
    for (const path of state.paths) this.owners.set(path.id, id);
    return state;
  }

  /** Does to all other members what was done to the first of those that were changed at once. */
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

/** How a member was when it was last looked at. */
interface MemberState {
  node: Node;
  paths: readonly PathNode[];
  shape: ShapeSignature | null;
  /** Its first anchor, which tells where it stands. */
  origin: Point;
}

function memberState(doc: Document, node: Node): MemberState {
  const paths = compoundMembers(doc, node);
  const origin = paths[0]?.anchors[0] ?? { x: 0, y: 0 };
  return { node, paths, shape: shapeSignature(doc, node), origin };
}

/**
 * The origin of a member that was changed together with others, moved as far as its middle: to scale or turn several also
 * brings them nearer to each other or around, which is no matter of those that only follow. Where an anchor stayed, the
 * outline was changed from there.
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

/** Gives a member the outlines of another one, as far from its own place as they are from `origin`. */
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

/** Gives a member the style of another one, with gradients and patterns in the same place of it. */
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

/** Whether gradients and patterns lie on an object as they did, which makes no other style. */
function hasPaintsInPlace(a: MemberState, b: MemberState): boolean {
  return (['fill', 'stroke'] as const).every(key => isEqual(styleValue(a, key), styleValue(b, key)));
}

/** A value of the style as it is wherever the object stands. */
function styleValue({ node, origin }: MemberState, key: keyof StyleFields): unknown {
  if (key !== 'fill' && key !== 'stroke') return node[key];
  const paint = node[key];
  const moved = transformPaint(paint, translateMatrix(-origin.x, -origin.y));
  if (!moved || moved === paint) return paint;
  const round = (_: string, value: unknown) => (typeof value === 'number' ? roundTo(value, 6) : value);
  return JSON.parse(JSON.stringify(moved, round));
}

/**
 * Begins to edit together all objects that have the outline and the style of the selected one. With a group isolated they
 * are found outside of it, too, and follow what is done inside.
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
