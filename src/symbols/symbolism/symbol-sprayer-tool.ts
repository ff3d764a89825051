/*
 * Adds or deletes symbol instances over time while a round brush is pressed. The base class calls
 * canStart, begin, then apply for each step, and finish on commit. A step adds its amount to
 * `carry`, and whole units become instances or removals. Two indexes must follow each change to
 * the document: the stroke's field, used for removing and averaging, and the field in `set`, used
 * for spacing.
 */
import type { Document } from '../../core/document/document';
import {
  isInstance,
  isSymbolSet,
  makeInstance,
  makeSymbolSet,
  type SymbolDefinition,
  type SymbolInstance,
} from '../../core/document/symbol-records';
import { multiplyMatrix, rotateMatrix, scaleMatrix } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import { symbolBounds } from '../model/symbol-bounds';
import { IN_ITSELF, showsEdited } from '../model/symbol-dependencies';
import { getSymbol } from '../model/symbol-store';
import { centeredAt, instanceTransformAt } from '../place-instance';
import { currentPanelSymbol } from '../symbol-selection';
import { average, instanceAngle, instanceScale, opacityOf } from './instance-brushes';
import type { BrushedInstance, InstanceField } from './instance-field';
import type { SpraySetting, SymbolismMethod } from './symbolism-options';
import { type Modifiers, type SymbolismStroke, SymbolismTool } from './symbolism-tool';

/** The number of attempts to find a free position. */
const TRIES = 10;

/** Sprays instances of the current symbol into a symbol set, or removes instances. */
export class SymbolSprayerTool extends SymbolismTool {
  protected override readonly key = 'sprayer';
  protected override readonly verb = 'Spray Symbols';
  /** The remainder of previous steps that wasn't enough for another instance. */
  private carry = 0;
  /** The symbol set of the current stroke and the positions of its instances. */
  private set: { id: string; field: InstanceField } | null = null;

  /** Returns the symbol selected in the panel, otherwise the most frequent one of the selected instances. */
  get symbol(): SymbolDefinition | null {
    // Ties go to the symbol found first, since a Map keeps insertion order. Without targets,
    // `most` is -Infinity and `shown` stays undefined.
    const { editor } = this;
    if (!editor) return null;
    const counts = new Map<string, number>();
    for (const { symbol } of this.targets) counts.set(symbol, (counts.get(symbol) ?? 0) + 1);
    const most = Math.max(...counts.values());
    const shown = [...counts].find(([, count]) => count === most)?.[0];
    return getSymbol(editor.doc, currentPanelSymbol(editor) ?? shown);
  }

  /**
   * Removal only needs editable selected instances, while spraying needs a symbol and a target
   * that can be drawn in. A symbol that would end up inside itself is refused.
   */
  protected override canStart({ alt }: Modifiers): boolean {
    if (alt) return this.targets.length > 0;
    if (!this.symbol) {
      const text = 'Choose a symbol in the Symbols panel to spray.';
      this.app.notify(text);
      this.status(text);
      return false;
    }
    const isInItself = showsEdited(this.doc!, this.symbol.id);
    if (!isInItself && this.editor?.canDrawInTarget()) return true;
    this.app.notify(isInItself ? IN_ITSELF : 'Unlock or show the layer to spray symbols.', { error: true });
    return false;
  }

  /**
   * Takes the first selected symbol set as the target. Without one, `set` stays null until
   * ensureSet runs, so a stroke that only removes creates no set. A cancelled stroke skips finish,
   * so both fields are reset here.
   */
  protected override begin({ editor }: SymbolismStroke): void {
    const id = editor.topSelection().find(each => isSymbolSet(editor.doc.get(each)));
    this.carry = 0;
    this.set = id === undefined ? null : this.placesIn(id);
  }

  /**
   * At intensity 8, the steps of one second add up to 0.8 * 3 = 2.4, which allows about 24 new
   * instances or 9.6 removals.
   */
  protected override apply(stroke: SymbolismStroke, amount: number): void {
    if (stroke.alt) this.takeAway(stroke, amount * 4);
    else this.spray(stroke, amount * 10);
    // During a transaction, the canvas redraws only changed objects.
    stroke.editor.invalidate();
  }

  /** Deletes the set if it is empty, because it couldn't be seen or selected. */
  protected override finish({ editor: { doc } }: SymbolismStroke): void {
    if (this.set && !doc.get(this.set.id)?.children?.length) doc.remove(this.set.id);
    this.set = null;
  }

  /**
   * Removes the instance with the greatest brush strength for each whole unit of `carry`. Both
   * fields have to forget it: the stroke's so that the next pass picks another one, the set's so
   * that its place counts as free again.
   */
  private takeAway({ editor: { doc }, field, last }: SymbolismStroke, amount: number): void {
    for (this.carry += amount; this.carry >= 1; this.carry--) {
      const items = field.underBrush(last, this.options.diameter / 2);
      if (!items.length) {
        // Don't save up removals while there is nothing under the brush.
        this.carry %= 1;
        return;
      }
      const { node } = items.reduce((top, each) => (each.w > top.w ? each : top));
      doc.remove(node.id);
      field.update([node.id]);
      this.set?.field.update([node.id]);
    }
  }

  private spray(stroke: SymbolismStroke, amount: number): void {
    const { symbol } = this;
    if (!symbol) return;
    const { editor, last } = stroke;
    const { doc } = editor;
    const { diameter, density } = this.options;
    // Queried before ensureSet, which can replace the stroke's field with an empty one. New
    // instances can thus still resemble those selected at the start.
    const items = stroke.field.underBrush(last, diameter / 2);
    const art = symbolBounds(doc, symbol);
    const size = art ? Math.max(1, art.w, art.h) : 20;
    // The density factor falls from 1.48 at density 1 to 0.4 at density 10. Artwork 40 points wide
    // at an average scale of 0.5 and density 5 needs 40 * 0.5 * 1 = 20 points between centers.
    const spacing = size * (average(items, instanceScale) ?? 1) * (1.6 - density * 0.12);
    this.carry += amount;
    const count = Math.floor(this.carry);
    this.carry -= count;
    const set = this.ensureSet(stroke);
    for (let i = 0; i < count; i++) {
      const place = this.freePlace(last, spacing, set.field);
      // A crowded brush drops the rest of this step's count, which has already left `carry`, so no
      // backlog bursts out later.
      if (!place) return;
      const { id } = doc.insert(this.newInstance(doc, symbol, place, items), set.id);
      set.field.update([id]);
      stroke.field.update([id]);
    }
  }

  private ensureSet(stroke: SymbolismStroke): { id: string; field: InstanceField } {
    const { editor } = stroke;
    if (this.set && editor.doc.has(this.set.id)) return this.set;
    const id = editor.insertDrawn(makeSymbolSet());
    editor.select([id]);
    stroke.field = this.fieldOf(editor, []);
    return (this.set = this.placesIn(id));
  }

  private placesIn(id: string): { id: string; field: InstanceField } {
    const editor = this.editor!;
    return { id, field: this.fieldOf(editor, editor.doc.children(id).filter(isInstance)) };
  }

  private freePlace({ x, y }: Point, spacing: number, taken: InstanceField): Point | null {
    const radius = this.options.diameter / 2;
    for (let i = 0; i < TRIES; i++) {
      const angle = Math.random() * 2 * Math.PI;
      // The square root spreads the points evenly over the area. A random 0.25 gives half the
      // radius, and that inner circle holds a quarter of the area.
      const distance = radius * Math.sqrt(Math.random());
      const place = { x: x + distance * Math.cos(angle), y: y + distance * Math.sin(angle) };
      if (taken.isFree(place, spacing)) return place;
    }
    return null;
  }

  /**
   * Creates an instance centered at a point. Its size, angle, opacity and style depend on the options:
   * similar to the instances under the brush, random, or unchanged.
   */
  private newInstance(
    doc: Document,
    symbol: SymbolDefinition,
    at: Point,
    items: readonly BrushedInstance[],
  ): SymbolInstance {
    const { spray } = this.options;
    // Falls back to `plain` for the user method, and for the average method when nothing is under
    // the brush. An average of 0, such as an angle, is kept by `??`.
    const choose = (
      method: SymbolismMethod,
      measure: (node: SymbolInstance) => number,
      chance: () => number,
      plain: number,
    ) =>
      method === 'random' ? chance() : ((method === 'average' ? average(items, measure) : null) ?? plain);
    const scale = choose(spray.size, instanceScale, () => 0.6 + 0.8 * Math.random(), 1);
    const angle = choose(spray.spin, instanceAngle, () => 360 * Math.random() - 180, 0);
    const opacity = choose(spray.screen, opacityOf, () => 0.4 + 0.6 * Math.random(), 1);
    const corner = centeredAt(doc, symbol, at);
    let transform = instanceTransformAt(doc, symbol, corner.x, corner.y);
    if (Math.abs(scale - 1) > 1e-6 || Math.abs(angle) > 1e-6) {
      // Both matrices pivot on `at`, so the instance stays centered there.
      const turned = multiplyMatrix(rotateMatrix(angle, at.x, at.y), scaleMatrix(scale, scale, at.x, at.y));
      transform = multiplyMatrix(turned, transform);
    }
    // Only the average method copies a tint or style, from the first instance under the brush that
    // has one.
    const like = (setting: SpraySetting, has: (node: SymbolInstance) => unknown) =>
      spray[setting] === 'average' ? items.find(({ node }) => has(node))?.node : undefined;
    const tint = like('stain', node => (node.tint?.amount ?? 0) > 0)?.tint;
    const styled = like('style', node => node.style);
    return makeInstance(symbol.id, transform, {
      ...(Math.abs(opacity - 1) > 1e-6 && { opacity }),
      ...(tint && { tint }),
      ...(styled && { style: styled.style, effects: styled.effects ?? [] }),
    });
  }
}
