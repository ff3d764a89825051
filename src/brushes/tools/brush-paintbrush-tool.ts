/*
 * Implements a freehand tool that paints with the current brush or, if a stroke starts on a
 * selected path, replaces a stretch of that path. Pointer down fixes the pen flag, brush and seed
 * for the whole stroke, and the previews and `pathStyle` read them from there. On finish, the
 * stroke either reshapes the touched path or goes to the base tool, after which the brush is added
 * to the document for a new stroke. Options live in the preferences, and two of them are also
 * copied onto the tool itself, so they must be refreshed whenever the preferences change here.
 */
import { randomSeed } from '../../base/random';
import { createPath } from '../../core/document/create-node';
import type { StyleFields } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import type { PointerSample, ToolEvent } from '../../core/editor/tool-event';
import { newArtStyle } from '../../editing/gestures/new-art-style';
import { reshapePath } from '../../editing/gestures/reshape-path';
import type { Brush, BrushRef, StrokeSamples } from '../../engines/brushes/brush';
import { brushUsesPressure, hasVariationMode } from '../../engines/brushes/brush-types';
import { evalVariation } from '../../engines/brushes/brush-values';
import { penPressure, strokeVelocity } from '../../engines/brushes/stroke-samples';
import { OPTIONS_HEADING } from '../../shell/ui/form-dialog';
import type { PathEnd } from '../../tools/drawing/path-ends';
import { fidelityField } from '../../tools/freehand/fidelity';
import { PaintbrushTool } from '../../tools/freehand/paintbrush-tool';
import type { ToolSettings } from '../../tools/options/tool-settings';
import { addToDocument } from '../apply-brush';
import { brushState, setCurrentBrush } from '../brush-state';
import { documentBrushes, findBrush } from '../document-brushes';
import { brushChoices, NO_BRUSH_LABEL } from '../panel/brush-choices';
import { redrawnPath, spliceAnchors } from './redraw-stretch';
import { StrokeUnderWay } from './stroke-under-way';

interface PaintbrushOptions {
  /** The smoothing from 0 (exact) to 100 (smoothest). */
  fidelity: number;
  /** Whether new strokes are filled. */
  fill: boolean;
  keepSelected: boolean;
  /** Whether drawing along a selected path redraws it. */
  editSelected: boolean;
  /** The maximum distance from a selected path for redrawing it, in screen pixels. */
  within: number;
}

/**
 * The stored value is partial, so it may lack options. The `options` getter fills the gaps.
 */
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    paintbrushOptions: Partial<PaintbrushOptions>;
  }
}
declarePreferences({ paintbrushOptions: {} });

const DEFAULTS: Readonly<PaintbrushOptions> = {
  fidelity: 50,
  fill: false,
  keepSelected: true,
  editSelected: true,
  within: 12,
};

type PaintedStyle = Partial<StyleFields> & { brush?: BrushRef; brushPressure?: StrokeSamples };

/** Paints strokes with the current brush, pen pressure and speed. Can also redraw parts of selected paths. */
export class BrushPaintbrushTool extends PaintbrushTool {
  /**
   * Whether the current stroke comes from a pen. The pressure of other pointers is ignored.
   */
  private byPen = false;
  /**
   * Looked up at pointer down and kept until the next one, so a change of the current brush
   * doesn't affect a stroke halfway through.
   */
  private brush: Brush | null = null;
  /** The random seed of the current stroke. */
  private seed = 0;
  /**
   * Replaced at each pointer down, because it holds the preview of one stroke and the time of its
   * next update.
   */
  private underWay = new StrokeUnderWay();

  /**
   * Stored options win over the defaults: a stored `{ fill: true }` gives a fidelity of 50 and a
   * fill of true.
   */
  get options(): PaintbrushOptions {
    return { ...DEFAULTS, ...this.app.prefs.get('paintbrushOptions') };
  }

  /**
   * Copies the stored options onto the tool before the base class activates, so that it starts
   * with current values.
   */
  override activate(): void {
    Object.assign(this, this.ownOptions());
    super.activate();
  }

  /**
   * Sets the state of the stroke before the base class sees the event. The seed is chosen once, so
   * that repeated previews of a stroke share it instead of getting a new random look each time.
   */
  override onPointerDown(event: ToolEvent): void {
    this.byPen = event.pointerType === 'pen';
    this.brush = this.doc && findBrush(this.doc, brushState(this.app).currentId);
    this.seed = randomSeed();
    this.underWay = new StrokeUnderWay();
    super.onPointerDown(event);
  }

  override settings(): ToolSettings {
    const { fidelity, fill, keepSelected, editSelected } = this.options;
    const { doc } = this;
    const { currentId } = brushState(this.app);
    const current = doc && findBrush(doc, currentId);
    const own = doc ? documentBrushes(doc) : [];
    // The current brush may belong to a library and not be in this document.
    const brushes = current && !own.includes(current) ? [...own, current] : own;
    return {
      fields: [
        {
          key: 'brush',
          label: 'Brush',
          type: 'select',
          value: current?.id ?? '',
          options: [{ value: '', label: NO_BRUSH_LABEL }, ...brushChoices(brushes)],
        },
        fidelityField(fidelity),
        { key: 'keepSelected', label: 'Keep selected', type: 'checkbox', value: keepSelected },
        { key: 'fill', label: 'Fill new brush strokes', type: 'checkbox', value: fill },
        { key: 'editSelected', label: 'Edit selected paths', type: 'checkbox', value: editSelected },
      ],
      // The brush is not one of the stored options, so it takes its own way. The empty value of
      // the choice without a brush becomes null.
      set: (key, value) => {
        if (key === 'brush') setCurrentBrush(this.app, String(value) || null);
        else this.setOptions({ [key]: value });
      },
    };
  }

  /**
   * Resetting stores the defaults first and then opens the dialog again, which reads them as its
   * new values.
   */
  override async openOptions(): Promise<void> {
    const { fidelity, fill, keepSelected, editSelected, within } = this.options;
    const answer = await this.app.dialogs.form({
      title: 'Paintbrush Tool Options',
      fields: [
        fidelityField(fidelity),
        OPTIONS_HEADING,
        { key: 'fill', label: 'Fill new brush strokes', type: 'checkbox', value: fill },
        { key: 'keepSelected', label: 'Keep selected', type: 'checkbox', value: keepSelected },
        { key: 'editSelected', label: 'Edit selected paths', type: 'checkbox', value: editSelected },
        { key: 'within', label: 'Within (pixels)', type: 'range', min: 2, max: 20, value: within },
      ],
      extraButtons: [{ label: 'Reset', action: 'reset', left: true }],
    });
    if (!answer) return;
    // `__action` belongs to the dialog and is split off so that it doesn't end up in the
    // preferences.
    const { __action, ...options } = answer;
    this.setOptions(__action ? DEFAULTS : (options as Partial<PaintbrushOptions>));
    if (__action) await this.openOptions();
  }

  protected override finish(
    editor: Editor,
    points: readonly PointerSample[],
    event: ToolEvent,
    continued: PathEnd | null,
  ): void {
    const { editSelected, within } = this.options;
    // A stroke that continues a path never redraws one. `view.unit` turns the screen pixels of
    // `within` into the document distance that `redrawnPath` compares.
    const redrawing = !continued && editSelected && redrawnPath(editor, points, within * editor.view.unit);
    if (!redrawing) {
      super.finish(editor, points, event, continued);
      if (!continued) this.keepBrush();
      return;
    }
    const { path, from, to } = redrawing;
    // The contact places on the path replace the first sample and, if the line returns, the last
    // one, because `spliceAnchors` needs a line that starts and ends on the path. Of four samples,
    // only the middle two stay as drawn.
    const line = this.fit(editor, [from, ...points.slice(1, -1), to ?? points[points.length - 1]]);
    // The pressure samples were recorded for the old shape, so they are cleared.
    reshapePath(editor.doc, path, spliceAnchors(redrawing, line), { brushPressure: undefined });
    editor.select([path.id]);
  }

  /**
   * Builds the style for previews as well as for painted paths. The stroke paint falls back to the
   * fill and then to black, and a width of 0 becomes 1, so that a line has paint and width even if
   * the current style has neither.
   */
  protected override pathStyle(editor: Editor, points: readonly PointerSample[]): PaintedStyle {
    const current = newArtStyle(editor);
    const style: PaintedStyle = {
      ...current,
      fill: this.options.fill ? current.fill : null,
      stroke: current.stroke ?? current.fill ?? { type: 'solid', color: '#000000' },
      strokeWidth: current.strokeWidth > 0 ? current.strokeWidth : 1,
    };
    const { brush } = this;
    if (!brush) return { ...style, strokeCap: 'round', strokeJoin: 'round' };
    // False for a brush that doesn't vary with speed. The spread below then adds nothing, and the
    // `velocity` key is absent rather than undefined.
    const velocity = hasVariationMode(brush, 'velocity') && strokeVelocity(points, editor.view.zoom);
    const brushPressure = this.byPen && brushUsesPressure(brush) ? penPressure(points) : undefined;
    return {
      ...style,
      brush: { id: brush.id, seed: this.seed, ...(velocity && { velocity }) },
      ...(brushPressure && { brushPressure }),
    };
  }

  /** Adds the current brush to the document when it has painted something. */
  private keepBrush(): void {
    if (this.doc && this.brush) addToDocument(this.doc, this.brush);
  }

  /** Draws the current stroke with its brush. Bristle brushes are too slow for that. */
  protected override drawLine(...line: Parameters<PaintbrushTool['drawLine']>): void {
    const { editor, points, brush } = this;
    if (!editor || !points || !brush || brush.type === 'bristle') {
      super.drawLine(...line);
      return;
    }
    // Passed as a function because fitting all points again is costly. `paint` calls it only when
    // a new preview is due.
    const strokeOf = () => createPath(this.fit(editor, points), false, this.pathStyle(editor, points));
    const width = this.shownWidth(editor, points[points.length - 1]);
    // The first argument of `drawLine` is the canvas context.
    this.underWay.paint(line[0], editor, points, strokeOf, width);
  }

  /**
   * Returns the approximate width of the stroke while it is drawn. Thin for art brushes until their artwork
   * is ready.
   */
  protected override shownWidth(editor: Editor, sample: PointerSample): number {
    const { brush } = this;
    // Without a pen, the pressure counts as half. The fixed random value keeps the shown width
    // from flickering between frames.
    const input = { random: 0.5, pressure: this.byPen ? sample.pressure : 0.5 };
    const weight = super.shownWidth(editor, sample);
    if (brush?.type === 'calligraphic') return weight * evalVariation(brush.size, input);
    // The factor is 0.4 at pressure 0 and 1.6 at pressure 1. A mouse gives 0.4 + 1.2 * 0.5 = 1,
    // the plain brush size.
    if (brush?.type === 'bristle') return weight * brush.size * (0.4 + 1.2 * input.pressure);
    return weight;
  }

  /**
   * Stores the complete options with the changes on top, then refreshes the copies on the tool, so
   * that the next stroke uses them without the tool being activated again.
   */
  private setOptions(changes: Partial<PaintbrushOptions>): void {
    this.app.prefs.set('paintbrushOptions', { ...this.options, ...changes });
    Object.assign(this, this.ownOptions());
  }

  /** Returns the options shared by all freehand tools. */
  private ownOptions(): Pick<PaintbrushOptions, 'fidelity' | 'keepSelected'> {
    const { fidelity, keepSelected } = this.options;
    return { fidelity, keepSelected };
  }
}
