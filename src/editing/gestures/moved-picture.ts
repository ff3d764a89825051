import { isPathOrCompound } from '../../core/document/appearance';
import { clippingPathId, clipsItsGroup } from '../../core/document/clipping-path';
import type { Node } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import type { Matrix } from '../../core/geometry/types';
import { isLiveNode, liveGeneratorOf } from '../../core/live/live-kinds';
import { isComposited } from '../../core/render/blended-artwork';
import { showsPixels } from '../../core/render/screen/pixel-preview';

/** Drags of more nodes than this move a picture and change the document only at the end. */
const MANY = 400;
/** A live node or one with effects takes about as long to draw as this many plain ones. */
const GENERATED = 20;

/**
 * Returns true if a drag should move a picture of the nodes instead of changing them at every step. `moving`
 * holds the nodes and all their descendants. Containers that change how their contents look rule it out, and
 * so does pixel preview.
 */
export function movesAsPicture(
  editor: Editor,
  nodes: Iterable<Node>,
  moving: ReadonlyMap<string, Node>,
): boolean {
  const { doc } = editor;
  if (showsPixels(editor) || !isMuch(movingAsItIs(moving))) return false;
  // An unlinked mask stays in place and would reveal other parts of the moved node.
  for (const node of moving.values()) if (node.opacityMask?.unlinked) return false;
  // Most dragged nodes share a few parents, so each parent is checked once.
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
  // A picture can only be clipped in one way.
  return clips.size < 2;
}

/**
 * Yields the nodes that look the same at any position. Only these count: a few nodes that depend on their
 * position, such as artwork in perspective, are redrawn at every step.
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

/** Draws the moving nodes transformed by a matrix, without changing the document. */
export function showMovedPicture(editor: Editor, moving: ReadonlyMap<string, Node>, matrix: Matrix): void {
  editor.dragPreview = { session: moving, ids: moving, matrix };
  editor.emit('drag-preview');
}

/** Ends the preview of `showMovedPicture` for these nodes. */
export function clearMovedPicture(editor: Editor, moving: ReadonlyMap<string, Node> | null): void {
  if (!moving || editor.dragPreview?.session !== moving) return;
  editor.dragPreview = null;
  editor.emit('drag-preview');
}
