import { clamp, roundTo } from '../../base/numbers';
import { normalizeAngle } from '../../core/bounds/rects';
import type { Transaction } from '../../core/document/history';
import type { TextNode } from '../../core/document/node';
import type { RunOverrides, TextRun } from '../../core/document/text-types';
import type { Editor } from '../../core/editor/editor';
import type { ToolEvent } from '../../core/editor/tool-event';
import { applyLinear, applyMatrix, invertMatrix } from '../../core/geometry/matrix';
import { type Gesture, isDragged } from '../../editing/gestures/gesture';
import { clusterEndAfter } from '../../engines/type/layout/clusters';
import { styleCharRange } from '../../engines/type/layout/restyle-text';
import { styleAt } from '../../engines/type/layout/styled-ranges';
import { type CharacterBox, type CharacterPlace, characterBox, startsLine } from './character-place';

/** The dragged part: the character itself, a handle named by its sides, or the rotation handle. */
export type CharacterPart = 'move' | 'rotate' | 'tl' | 'tr' | 'br';

/** The changed attributes of a character and of the one after it. */
export type CharacterPatches = readonly [own: RunOverrides, next: RunOverrides];

export interface GrabbedCharacter {
  /** The id of the first frame of its story. */
  id: string;
  index: number;
  place: CharacterPlace;
  part: CharacterPart;
}

/** A drag of a character. All changes are relative to its state at the press. */
export class CharacterDrag implements Gesture {
  private readonly editor: Editor;
  private readonly grabbed: GrabbedCharacter;
  private readonly press: ToolEvent;
  private readonly begin: () => Transaction | null;
  private readonly node: TextNode;
  private readonly box: CharacterBox;
  /** Undefined until the press becomes a drag. Null if the document can't be changed. */
  private tx: Transaction | null | undefined;

  constructor(editor: Editor, grabbed: GrabbedCharacter, press: ToolEvent, begin: () => Transaction | null) {
    this.editor = editor;
    this.grabbed = grabbed;
    this.press = press;
    this.begin = begin;
    this.node = editor.doc.get(grabbed.id) as TextNode;
    this.box = characterBox(grabbed.place);
  }

  move(event: ToolEvent): void {
    const { press, grabbed, node, editor } = this;
    if (!this.tx && !isDragged(editor, press, event)) return;
    if (this.tx === undefined) this.tx = this.begin();
    if (!this.tx) return;
    const runs = restyledCharacter(node, grabbed.index, this.patches(event));
    editor.doc.update(grabbed.id, { runs });
  }

  end(): void {
    this.tx?.commit();
  }

  cancel(): void {
    this.tx?.cancel();
  }

  private patches(event: ToolEvent): CharacterPatches {
    const { part } = this.grabbed;
    if (part === 'move') return this.moved(event);
    return [part === 'rotate' ? this.turned(event) : this.scaled(event, part), {}];
  }

  /**
   * Converts a movement along the line to kerning and across it to baseline shift. Shift limits it to one of
   * them.
   */
  private moved(event: ToolEvent): CharacterPatches {
    const { node, press } = this;
    const { place, index } = this.grabbed;
    const toFrame = invertMatrix(place.frame.transform);
    const onLine = ({ x, y }: ToolEvent) => {
      const at = applyMatrix(toFrame, x, y);
      return place.layout.fromLocal(at.x, at.y);
    };
    const [from, to] = [onLine(press), onLine(event)];
    const [along, up] = [to.u - from.u, from.v - to.v];
    const isAlong = Math.abs(along) > Math.abs(up);
    const points = startsLine(place) || (event.shift && !isAlong) ? 0 : along;
    return movedCharacter(node, index, {
      kerning: (points / (styleAt(node, index).fontSize || 12)) * 1000,
      shift: event.shift && isAlong ? 0 : up,
    });
  }

  private turned({ sx, sy, shift }: ToolEvent): RunOverrides {
    const { press, node, grabbed, editor } = this;
    const [a, , c] = this.box.corners;
    const center = editor.view.toScreen((a.x + c.x) / 2, (a.y + c.y) / 2);
    const angle =
      Math.atan2(sy - center.y, sx - center.x) - Math.atan2(press.sy - center.y, press.sx - center.x);
    const turned = styleAt(node, grabbed.index).rotation - (angle * 180) / Math.PI;
    return { rotation: roundTo(normalizeAngle(shift ? 15 * Math.round(turned / 15) : turned), 2) };
  }

  private scaled(event: ToolEvent, part: 'tl' | 'tr' | 'br'): RunOverrides {
    const { press, box } = this;
    const { frame, glyph } = this.grabbed.place;
    const { x, y } = applyLinear(invertMatrix(frame.transform), event.x - press.x, event.y - press.y);
    const [a, b, c, d] = glyph.m;
    const [across, down] = [Math.hypot(a, b) || 1, Math.hypot(c, d) || 1];
    const grown = (size: number, by: number) => Math.max(0.01, (size + by) / Math.max(1e-6, size));
    let wider = grown(box.width * across, (x * a + y * b) / across);
    let taller = grown((box.bottom - box.top) * down, -(x * c + y * d) / down);
    if (part === 'tr') wider = taller = event.shift ? Math.max(wider, taller) : (wider + taller) / 2;
    const { horizontalScale = 100, verticalScale = 100 } = styleAt(this.node, this.grabbed.index);
    const percent = (value: number) => clamp(roundTo(value, 1), 1, 10000);
    return {
      ...(part !== 'tl' && { horizontalScale: percent(horizontalScale * wider) }),
      ...(part !== 'br' && { verticalScale: percent(verticalScale * taller) }),
    };
  }
}

/**
 * Moves a character along its line by kerning (in thousandths of its size) and up by baseline shift (in
 * points). The next character gets the opposite kerning, so that the rest of the line doesn't move.
 */
export function movedCharacter(
  node: TextNode,
  index: number,
  { kerning, shift }: { kerning: number; shift: number },
): CharacterPatches {
  const style = styleAt(node, index);
  const next = styleAt(node, clusterEndAfter(node.text, index));
  const kerned = roundTo(style.kerning + kerning, 1);
  const back = ((kerned - style.kerning) * style.fontSize) / next.fontSize;
  return [
    { kerning: kerned, baselineShift: roundTo(style.baselineShift + shift, 2) },
    { kerning: roundTo(next.kerning - back, 1) },
  ];
}

/** Returns the runs of a text with new attributes for a character and the one after it. */
export function restyledCharacter(
  node: TextNode,
  index: number,
  [own, next]: CharacterPatches,
): TextRun[] | undefined {
  const end = clusterEndAfter(node.text, index);
  const runs = styleCharRange(node, index, end, own);
  return styleCharRange({ ...node, runs }, end, clusterEndAfter(node.text, end), next);
}
