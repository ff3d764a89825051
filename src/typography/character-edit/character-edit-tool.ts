import { clamp } from '../../base/numbers';
import type { TextNode } from '../../core/document/node';
import type { Editor } from '../../core/editor/editor';
import { hitTolerance } from '../../core/editor/measures';
import type { ToolEvent } from '../../core/editor/tool-event';
import { applyMatrix, invertMatrix } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import { reachOf } from '../../editing/gestures/gesture';
import { GestureTool } from '../../editing/gestures/gesture-tool';
import { hitTestDocument } from '../../editing/gestures/hit-test';
import { layoutText } from '../../engines/type/layout/layout';
import { storyHead } from '../../type/stories/story-frames';
import { CharacterDrag, type CharacterPart, movedCharacter, restyledCharacter } from './character-drag';
import { drawCharacterBox, drawCharacterHandles, knobPosition } from './character-overlay';
import {
  type CharacterBox,
  type CharacterPlace,
  characterBox,
  nearestGlyph,
  neighborCharacter,
  placedCharacter,
  startsLine,
} from './character-place';

/** The maximum distance from a handle for a hit, in screen pixels. */
const CHAR_EDIT_HANDLE_RADIUS = 7;

const CURSORS: Readonly<Record<CharacterPart, string>> = {
  rotate: 'grab',
  tl: 'ns-resize',
  tr: 'nesw-resize',
  br: 'ew-resize',
  move: 'move',
};

const ARROWS: Readonly<Record<string, Point>> = {
  ArrowLeft: { x: -1, y: 0 },
  ArrowRight: { x: 1, y: 0 },
  ArrowUp: { x: 0, y: -1 },
  ArrowDown: { x: 0, y: 1 },
};

/** A character by its story and index. Remains valid when the text flows into another frame. */
interface CharacterTarget {
  id: string;
  index: number;
}

/** Moves, scales and rotates single characters of live text. */
export class CharacterEditTool extends GestureTool {
  private target: CharacterTarget | null = null;
  private hovered: CharacterTarget | null = null;

  override deactivate(): void {
    super.deactivate();
    this.target = null;
    this.hovered = null;
    this.overlay();
  }

  override onHover(event: ToolEvent): void {
    const part = this.partAt(event);
    this.setCursor(part ? CURSORS[part] : 'default');
    const found = part ? null : this.characterAt(event);
    const { hovered } = this;
    if (found?.id === hovered?.id && found?.index === hovered?.index) return;
    this.hovered = found;
    this.overlay();
  }

  override onPointerDown(event: ToolEvent): void {
    const { editor } = this;
    if (!editor) return;
    let part = this.partAt(event);
    if (!part) {
      const found = this.characterAt(event);
      this.target = found;
      this.hovered = null;
      if (found) editor.select([found.frame]);
      part = 'move';
    }
    const place = this.current();
    if (this.target && place) {
      const begin = () => this.beginChange(() => editor.doc.begin('Character Edit'));
      this.drag = new CharacterDrag(editor, { ...this.target, place, part }, event, begin);
    }
    this.overlay();
  }

  /** Without a selected character, Tab hides the panels. */
  override claimsKey({ key }: KeyboardEvent): boolean {
    return key === 'Tab' && !!this.current();
  }

  /** Tab selects the next character, and the arrow keys move the selected one. */
  override onKeyDown(event: KeyboardEvent): boolean {
    const { target, editor } = this;
    if (super.onKeyDown(event)) return true;
    const place = this.current();
    if (!target || !editor || !place || event.metaKey || event.ctrlKey || event.altKey) return false;
    if (event.key === 'Escape') this.target = null;
    else if (event.key === 'Tab') {
      const next = neighborCharacter(editor.doc, target.id, target.index, event.shiftKey ? -1 : 1);
      if (next !== null) this.target = { id: target.id, index: next };
    } else if (Object.hasOwn(ARROWS, event.key)) {
      this.nudge(editor, target, place, ARROWS[event.key], event.shiftKey ? 10 : 1);
    } else return false;
    this.overlay();
    return true;
  }

  override drawOverlay(context: CanvasRenderingContext2D, editor: Editor): void {
    if (editor !== this.editor) return;
    const { target, hovered } = this;
    const isOther = hovered && (hovered.id !== target?.id || hovered.index !== target.index);
    const under = isOther ? this.boxOf(hovered) : null;
    if (under) drawCharacterBox(context, editor, under, 'rgba(79, 128, 255, 0.6)');
    const box = this.boxOf(target);
    if (box) drawCharacterHandles(context, editor, box);
  }

  /** Moves a character by steps of kerning and baseline shift. Also works for vertical text. */
  private nudge(
    editor: Editor,
    { id, index }: CharacterTarget,
    place: CharacterPlace,
    { x, y }: Point,
    times: number,
  ): void {
    const [along, across] = place.layout.vertical ? [y, x] : [x, -y];
    const node = editor.doc.get(id) as TextNode;
    const kerning = startsLine(place) ? 0 : 10 * times * along;
    const runs = restyledCharacter(
      node,
      index,
      movedCharacter(node, index, { kerning, shift: times * across }),
    );
    this.beginChange(() => {
      const options = { coalesce: `char-edit-${id}-${index}` };
      editor.doc.transact('Character Edit', () => editor.doc.update(id, { runs }), options);
    });
  }

  private current(): CharacterPlace | null {
    const { doc, target } = this;
    return doc && target && placedCharacter(doc, target.id, target.index);
  }

  private boxOf(character: CharacterTarget | null): CharacterBox | null {
    const place = character && this.doc && placedCharacter(this.doc, character.id, character.index);
    return place && characterBox(place);
  }

  private characterAt(event: ToolEvent): (CharacterTarget & { frame: string }) | null {
    const { editor } = this;
    if (!editor) return null;
    const { doc } = editor;
    const node = hitTestDocument(doc, event.x, event.y, hitTolerance(editor, reachOf(event, 3)), {
      filter: ({ type, id }) => type === 'text' && editor.inIsolation(id),
    });
    if (node?.type !== 'text' || doc.isLocked(node.id)) return null;
    const at = applyMatrix(invertMatrix(node.transform), event.x, event.y);
    const nearest = nearestGlyph(layoutText(node), at.x, at.y);
    if (!nearest || nearest.distance > 2 * hitTolerance(editor, reachOf(event, 4))) return null;
    return { id: storyHead(doc, node).id, index: nearest.glyph.i, frame: node.id };
  }

  private partAt(event: ToolEvent): CharacterPart | null {
    const { editor } = this;
    const box = this.boxOf(this.target);
    if (!editor || !box) return null;
    const reach = reachOf(event, CHAR_EDIT_HANDLE_RADIUS);
    const corners = box.corners.map(({ x, y }) => editor.view.toScreen(x, y));
    const knob = knobPosition(corners);
    if (Math.hypot(knob.x - event.sx, knob.y - event.sy) <= reach) return 'rotate';
    const inside = applyMatrix(invertMatrix(box.matrix), event.x, event.y);
    const isInside =
      clamp(inside.x, 0, box.width) === inside.x && clamp(inside.y, box.top, box.bottom) === inside.y;
    // Handles are smaller on small characters, to keep the middle free for moving.
    const [width, height] = [distance(corners[0], corners[1]), distance(corners[1], corners[2])];
    const near = isInside ? Math.min(reach, width / 3, height / 3) : reach;
    const isAt = ({ x, y }: Point) => Math.abs(x - event.sx) <= near && Math.abs(y - event.sy) <= near;
    for (const [i, part] of (['tl', 'tr', 'br'] as const).entries()) if (isAt(corners[i])) return part;
    return isInside ? 'move' : null;
  }
}

const distance = (a: Point, b: Point) => Math.hypot(b.x - a.x, b.y - a.y);
