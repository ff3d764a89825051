/*
 * Holds the brushes that change instances already in the document. All but the shifter hand the
 * inherited paint a function for one instance along with the stroke and the amount; the shifter
 * works from pointer movement and writes the transforms itself. The shifter and the styler settle
 * something in begin and keep it in a field for the rest of the stroke, so begin has to run before
 * their move or apply.
 */
import { type Patches, transformNode } from '../../core/bounds/transform-nodes';
import { STYLE_KEYS } from '../../core/document/node-defaults';
import type { Editor } from '../../core/editor/editor';
import { translateMatrix } from '../../core/geometry/matrix';
import type { Point } from '../../core/geometry/types';
import { pickedGraphicStyles } from '../../effects/styles/edit-graphic-styles';
import { isGradientPaint } from '../../engines/paint/gradient';
import { type InstanceStyle, resize, restyle, screen, scrunch, spin, stain } from './instance-brushes';
import { type SymbolismStroke, SymbolismTool } from './symbolism-tool';

/**
 * Pushes instances along with the pointer. With Shift, moves one instance up or down in the stacking order.
 */
export class SymbolShifterTool extends SymbolismTool {
  protected override readonly key = 'shifter';
  protected override readonly verb = 'Shift Symbols';
  /**
   * Settled by begin for the whole stroke. While it is true, move does nothing, so a restacked
   * instance doesn't slide as well. A Shift press that finds no instance leaves it false, and the
   * stroke pushes as usual.
   */
  private restacked = false;

  protected override begin({ editor, field, last, shift, alt }: SymbolismStroke): void {
    const { doc } = editor;
    const items = shift ? field.underBrush(last, this.options.diameter / 2) : [];
    this.restacked = items.length > 0;
    if (!this.restacked) return;
    // The largest weight wins, and on a tie the instance found first. A reduce without a start
    // value throws on an empty list, which the return above rules out.
    const { node } = items.reduce((top, each) => (each.w > top.w ? each : top));
    const { id: parent, children = [] } = doc.parentOf(node.id)!;
    const place = children.indexOf(node.id) + (alt ? -1 : 1);
    // At either end of the siblings the order stays as it is, but the stroke still counts as
    // restacked.
    if (place >= 0 && place < children.length) doc.move(node.id, parent, place);
    editor.invalidate();
  }

  protected override move({ editor: { doc }, field, last }: SymbolismStroke, by: Point): void {
    if (this.restacked) return;
    const { diameter, intensity } = this.options;
    // Intensity 4 gives 0.5, and from 8 on the full 1. At 0.5, an instance with weight 0.5 follows
    // a pointer step of 10 points by 2.5.
    const strength = Math.min(1, intensity / 8);
    const patches: Patches = new Map();
    for (const { node, w } of field.underBrush(last, diameter / 2))
      transformNode(doc, node, translateMatrix(by.x * w * strength, by.y * w * strength), {}, patches);
    doc.updateAll(patches);
    field.update(patches.keys());
  }
}

export class SymbolScruncherTool extends SymbolismTool {
  protected override readonly key = 'scruncher';
  protected override readonly verb = 'Scrunch Symbols';

  protected override apply(stroke: SymbolismStroke, amount: number): void {
    this.paint(stroke, amount, scrunch);
  }
}

export class SymbolSizerTool extends SymbolismTool {
  protected override readonly key = 'sizer';
  protected override readonly verb = 'Size Symbols';

  protected override apply(stroke: SymbolismStroke, amount: number): void {
    this.paint(stroke, amount, resize);
  }
}

export class SymbolSpinnerTool extends SymbolismTool {
  protected override readonly key = 'spinner';
  protected override readonly verb = 'Spin Symbols';

  protected override apply(stroke: SymbolismStroke, amount: number): void {
    this.paint(stroke, amount, spin);
  }
}

export class SymbolStainerTool extends SymbolismTool {
  protected override readonly key = 'stainer';
  protected override readonly verb = 'Stain Symbols';

  protected override apply(stroke: SymbolismStroke, amount: number): void {
    // Reads the fill anew for each step, so a color changed during the stroke takes effect at
    // once.
    this.paint(stroke, amount, step => stain(step, fillColor(stroke.editor)));
  }
}

export class SymbolScreenerTool extends SymbolismTool {
  protected override readonly key = 'screener';
  protected override readonly verb = 'Screen Symbols';

  protected override apply(stroke: SymbolismStroke, amount: number): void {
    this.paint(stroke, amount, screen);
  }
}

/** Applies the selected graphic style to instances, or the style of new artwork. */
export class SymbolStylerTool extends SymbolismTool {
  protected override readonly key = 'styler';
  protected override readonly verb = 'Style Symbols';
  /**
   * Taken once per stroke, so a style picked while the brush is down waits for the next press.
   */
  private applied: InstanceStyle | null = null;

  protected override begin({ editor }: SymbolismStroke): void {
    this.applied = currentStyle(editor);
  }

  protected override apply(stroke: SymbolismStroke, amount: number): void {
    const { applied } = this;
    if (applied) this.paint(stroke, amount, step => restyle(step, applied));
  }
}

/** Returns the fill color of new artwork. */
function fillColor({ style: { fill } }: Editor): string {
  // A gradient stands in with its first stop. No fill, another kind of paint or a gradient without
  // stops gives black.
  if (fill?.type === 'solid') return fill.color;
  return (isGradientPaint(fill) && fill.stops[0]?.color) || '#000000';
}

function currentStyle(editor: Editor): InstanceStyle {
  const [picked] = pickedGraphicStyles(editor);
  const { fill, stroke, strokeWidth } = editor.style;
  const source = picked?.style ?? { fill, stroke, strokeWidth };
  // Copies just the style keys that the source has, then drops these three. A picked style that
  // holds nothing but effects thus yields an empty style.
  const {
    effects: _,
    opacity: __,
    blendMode: ___,
    ...style
  } = Object.fromEntries(STYLE_KEYS.flatMap(key => (key in source ? [[key, source[key]]] : [])));
  // Without a picked style the effects are an empty list, not undefined.
  return { style, effects: picked?.style.effects ?? [] };
}
