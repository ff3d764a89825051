import { isPathOrCompound } from '../../core/document/appearance';
import { clippingPathId, clipsItsGroup } from '../../core/document/clipping-path';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Matrix } from '../../core/geometry/types';
import { isLiveNode, liveGeneratorOf } from '../../core/live/live-kinds';
import { isComposited } from '../../core/render/blended-artwork';
import { showsPixels } from '../../core/render/screen/pixel-preview';

/** From so many moving records on, a drag shows a moved picture and changes the document once, at its end. */
const MANY = 400;
/** What is generated, such as brush strokes and shadows, takes as long to draw as so many plain objects. */
const GENERATED = 20;

/**
 * Whether a drag of nodes is shown by a moved picture of them. `moving` holds them and all in them; what they stand in
 * must show them as they are. The pixels of a preview change with every step.
 */
export function movesAsPicture(
  editor: Editor,
  nodes: Iterable<Node>,
  moving: ReadonlyMap<string, Node>,
): boolean {
  const { doc } = editor;
  if (showsPixels(editor) || !isMuch(movingAsItIs(moving))) return false;
  // A mask that stays where it is shows other parts of what moves.
  for (const node of moving.values()) if (node.opacityMask?.unlinked) return false;
  // Most of what is dragged stands in a few containers.
  const looked = new Set<string>();
  const clips = new Set<string>();
  for (const { id, parent } of nodes) {
    if (clipsItsGroup(doc, id)) return false;
    if (looked.has(parent ?? '')) continue;
    looked.add(parent ?? '');
    const around: string[] = [];
    for (let up = doc.get(parent ?? ''); up; up = doc.get(up.parent ?? '')) {
      const clip = clippingPathId(up);
      if (isComposited(up) || (clip && !isPathOrCompound(doc.get(clip)))) return false;
      if (clip) around.push(clip);
    }
    clips.add(around.join());
  }
  // One picture is clipped in one way.
  return clips.size < 2;
}

/**
 * The records that look the same wherever they are. What is drawn by its place, such as artwork in perspective, follows
 * at the end of a drag in which much else moves; by itself it changes on the way.
 */
function* movingAsItIs(moving: ReadonlyMap<string, Node>): Iterable<Node> {
  const placed = new Set<string>();
  for (const node of moving.values())
    if (placed.has(node.parent ?? '') || liveGeneratorOf(node)?.dependsOnPlace) placed.add(node.id);
    else yield node;
}

function isMuch(moving: Iterable<Node>): boolean {
  let weight = 0;
  for (const node of moving) {
    weight += isLiveNode(node) || node.effects?.length ? GENERATED : 1;
    if (weight > MANY) return true;
  }
  return false;
}

/** Shows the moving records where a matrix takes them, without changing the document. */
export function showMovedPicture(editor: Editor, moving: ReadonlyMap<string, Node>, matrix: Matrix): void {
  editor.dragPreview = { session: moving, ids: moving, matrix };
  editor.emit('drag-preview');
}

/** Shows the document as it is again, if these records were shown somewhere else. */
export function clearMovedPicture(editor: Editor, moving: ReadonlyMap<string, Node> | null): void {
  if (!moving || editor.dragPreview?.session !== moving) return;
  editor.dragPreview = null;
  editor.emit('drag-preview');
}
