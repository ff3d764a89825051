import type { Swatch } from '../../core/document/node';
import type { GradientPaint } from '../../core/document/paint-types';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { applyStyleToSelection } from '../../editing/operations/apply-paint';
import { changeEach, eachValue } from '../../editing/operations/change-each';
import { fittingPaint } from '../../engines/paint/fitting-paint';
import { isFreeformPaint } from '../../engines/paint/freeform';
import { hasGradientVector, isGradientPaint } from '../../engines/paint/gradient';
import { DEFAULT_GRADIENT } from '../../engines/paint/gradient-edits';
import { MIXED } from '../../engines/paint/paint';
import { laidLike, type StrokeGradientMode, strokeGradientMode } from '../../engines/paint/stroke-gradient';
import { withoutSwatch } from '../../engines/paint/swatch-link';
import { paintFromSwatch, swatchesOf } from '../../engines/paint/swatches';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { fillStrokeWidget } from '../../shell/ui/fill-stroke-widget';
import { paintSwatch, updatePaintSwatch } from '../../shell/ui/paint-swatch';
import { segmentedControl } from '../../shell/ui/segmented-control';
import { iconButton, propertyRow } from '../../shell/ui/small-controls';
import { focusedPaint, newCoalesceKey } from '../focus/focused-paint';
import { gradientStopState, rememberGradient } from '../focus/gradient-stop-state';
import { panelOptionsEntry, showPanelOptions } from '../focus/panel-options';
import { newSwatchDialog } from '../swatches/new-swatch';
import { type AnyGradient, editedGradient, type GradientEdit, isAnyGradient } from './each-gradient';
import { freeformControls } from './freeform-controls';
import { stopControls } from './stop-controls';
import '../focus/paint-panel.css';
import './gradient-panel.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    gradientOptions: boolean;
  }
}
declarePreferences({ gradientOptions: true });

const TYPES = [
  { value: 'linear', label: 'Linear Gradient', icon: 'gradient-linear' },
  { value: 'radial', label: 'Radial Gradient', icon: 'gradient-radial' },
  { value: 'freeform', label: 'Freeform Gradient', icon: 'gradient-freeform' },
] as const;

const STROKE_MODES = [
  { value: 'within', label: 'Apply gradient within stroke', icon: 'stroke-within' },
  { value: 'along', label: 'Apply gradient along stroke', icon: 'stroke-along' },
  { value: 'across', label: 'Apply gradient across stroke', icon: 'stroke-across' },
] as const;

/** Edits the gradient of the focused paint. Without one it offers the last used gradient. */
export class GradientPanel extends Panel {
  paint: AnyGradient = DEFAULT_GRADIENT;
  /** Whether the displayed gradient is applied to the selection. */
  applied = false;
  /** Groups the changes of one edit into one undo step. */
  coalesce = newCoalesceKey('gradient');

  private presets: readonly Swatch[] = [];
  private controls!: Controls;

  override build(): void {
    this.controls = this.buildControls();
    const { presetList, thumbnail, types, squares, edit, reverse, fit, strokeRow, stops, points } =
      this.controls;
    this.el.append(
      presetList,
      buildElement('div.gradient-head', thumbnail, types.el, squares.el),
      buildElement(
        'div.gradient-options.panel-options',
        buildElement('div.gradient-actions', edit, reverse, fit),
        strokeRow,
        stops.el,
        points.el,
      ),
    );
    // Every press starts a new undo step.
    this.el.addEventListener('pointerdown', () => this.startEdit(), true);
    showPanelOptions(this, 'gradientOptions');
    this.app.own(gradientStopState.on('stop', () => this.visible && this.update()));
  }

  override update(): void {
    const { editor, controls } = this;
    this.el.inert = !this.canEdit;
    if (!editor) return;
    controls.squares.refresh();
    this.renderPresets(editor);
    const { paint, applied } = this.current(editor);
    this.paint = paint;
    this.applied = applied;
    this.el.classList.toggle('not-applied', !applied);
    updatePaintSwatch(controls.swatch, paint);
    const isOneType = this.several.every(({ type }) => type === paint.type);
    controls.types.set(isOneType ? paint.type : null);

    const plain = isGradientPaint(paint) ? paint : null;
    controls.reverse.disabled = !plain;
    controls.fit.disabled = !this.edited().some(hasGradientVector);
    controls.strokeRow.hidden = !plain || editor.focusPaint !== 'stroke';
    controls.strokeModes.set(strokeGradientMode(plain));
    controls.stops.el.hidden = !plain;
    controls.points.el.hidden = !!plain;
    if (plain) controls.stops.refresh(plain);
    else if (isFreeformPaint(paint)) controls.points.refresh(paint);
  }

  override menu(): MenuSpec[] {
    const { editor, paint } = this;
    return [
      panelOptionsEntry(this, 'gradientOptions'),
      '-',
      ...TYPES.map(({ value, label }) => ({
        label,
        choice: true,
        checked: paint.type === value,
        enabled: !!editor,
        run: () => this.setType(value),
      })),
      '-',
      { label: 'Reverse Gradient', enabled: !!editor && isGradientPaint(paint), run: () => this.reverse() },
      {
        label: 'Fit Gradient to Object',
        enabled: !!editor && this.edited().some(hasGradientVector),
        run: () => this.fit(),
      },
      { label: 'Edit Gradient', enabled: !!editor, run: () => this.app.setTool('gradient') },
      '-',
      { label: 'Add to Swatches', enabled: !!editor, run: () => this.addToSwatches() },
    ];
  }

  /** Applies a gradient to the focused paint and removes its link to a swatch. */
  commit(paint: AnyGradient, label: string, coalesce: string | null = null): void {
    const { editor } = this;
    if (!editor) return;
    this.paint = withoutSwatch(paint);
    rememberGradient(editor, this.paint);
    applyStyleToSelection(editor, { [editor.focusPaint]: this.paint }, label, coalesce);
    this.update();
  }

  /** Edits the displayed gradient, or each one if the selection has several. */
  edit(how: GradientEdit, label: string, coalesce: string | null = null): void {
    const { editor, paint } = this;
    if (!editor) return;
    if (!this.several.length) {
      this.commit(editedGradient(paint, how), label, coalesce);
      return;
    }
    changeEach(editor, 'gradient', { ...how, of: editor.focusPaint }, label, coalesce);
    this.update();
  }

  /**
   * Returns the linear and radial gradients that are edited: all those of a mixed selection, otherwise the
   * displayed one.
   */
  edited(): readonly GradientPaint[] {
    const { several, paint } = this;
    return (several.length ? several : [paint]).filter(isGradientPaint);
  }

  /** Starts a new undo step for the following changes. */
  startEdit(): void {
    this.coalesce = newCoalesceKey('gradient');
  }

  setType(type: AnyGradient['type']): void {
    const { paint } = this;
    if (type === 'freeform' || paint.type === 'freeform') gradientStopState.setStop(0);
    this.edit({ edit: 'type', type, paint }, 'Gradient Type');
    if (type === 'freeform' && this.app.toolId !== 'gradient')
      this.app.notify('Use the Gradient tool to add, move and delete color points.', { polite: true });
  }

  /** Adds the gradient to the document's swatches. */
  async addToSwatches(): Promise<void> {
    if (!this.editor) return;
    if (!this.applied) this.commit(this.paint, 'Apply Gradient');
    if (await newSwatchDialog(this.app, { direct: true }))
      this.app.notify('Added the gradient to Swatches.', { polite: true });
  }

  /** Returns the gradient of the selection, or the first of several, otherwise the last used one. */
  private current(editor: Editor): { paint: AnyGradient; applied: boolean } {
    const { paint } = focusedPaint(editor);
    if (isAnyGradient(paint)) return { paint, applied: true };
    const offered =
      this.several[0] ?? gradientStopState.lastGradient ?? editor.lastGradient ?? DEFAULT_GRADIENT;
    // Fit the gradient to the new object: at its old position, only one of its colors might be visible.
    return { paint: fittingPaint(offered), applied: false };
  }

  /** The gradients of a selection with different paints. */
  private get several(): readonly AnyGradient[] {
    const { editor } = this;
    if (!editor || focusedPaint(editor).paint !== MIXED) return [];
    return editor.memo(`gradients:${editor.focusPaint}`, () =>
      eachValue(editor, editor.focusPaint).filter(isAnyGradient),
    );
  }

  private reverse(): void {
    this.edit({ edit: 'reverse' }, 'Reverse Gradient');
  }

  private fit(): void {
    this.edit({ edit: 'fit' }, 'Reset Gradient');
  }

  private renderPresets(editor: Editor): void {
    const presets = swatchesOf(editor.doc).filter(
      ({ paint }) => isGradientPaint(paint) || isFreeformPaint(paint),
    );
    if (presets.length === this.presets.length && presets.every((swatch, i) => swatch === this.presets[i]))
      return;
    this.presets = presets;
    const { presetList } = this.controls;
    presetList.hidden = !presets.length;
    presetList.replaceChildren(
      ...presets.map(swatch =>
        buildElement(
          'button',
          {
            type: 'button',
            'aria-label': `Apply ${swatch.name}`,
            'data-tip': swatch.name,
            onclick: () =>
              this.commit(laidLike(paintFromSwatch(swatch) as AnyGradient, this.paint), 'Apply Gradient'),
          },
          paintSwatch(swatch.paint),
        ),
      ),
    );
  }

  private buildControls() {
    const { app } = this;
    const swatch = paintSwatch(this.paint);
    const strokeModes = segmentedControl<StrokeGradientMode>(
      'Stroke gradient',
      STROKE_MODES,
      'within',
      mode => this.edit({ edit: 'strokeMode', mode }, 'Stroke Gradient'),
    );
    return {
      swatch,
      strokeModes,
      presetList: buildElement('div.gradient-presets', {
        role: 'group',
        'aria-label': 'Gradient presets',
        hidden: true,
      }),
      thumbnail: buildElement(
        'button.gradient-thumbnail',
        {
          type: 'button',
          'aria-label': 'Apply gradient',
          'data-tip': 'Gradient: click to apply',
          onclick: () => this.commit(this.paint, 'Apply Gradient'),
        },
        swatch,
      ),
      types: segmentedControl<AnyGradient['type']>('Gradient type', TYPES, null, type => this.setType(type)),
      squares: fillStrokeWidget(app),
      edit: buildElement(
        'button.btn.small',
        { type: 'button', onclick: () => app.setTool('gradient') },
        'Edit Gradient',
      ),
      reverse: iconButton('arrow-left-right', 'Reverse Gradient', () => this.reverse()),
      fit: iconButton('refresh-cw', 'Fit gradient to the object', () => this.fit()),
      strokeRow: propertyRow('Stroke', strokeModes.el),
      stops: stopControls(this),
      points: freeformControls(this),
    };
  }
}

type Controls = ReturnType<GradientPanel['buildControls']>;
