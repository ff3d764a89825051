import type { Swatch } from '../../core/document/node';
import type { Mixed, Paint } from '../../core/document/paint-types';
import { declarePreferences } from '../../core/document/preferences';
import { applyStyleToSelection } from '../../editing/operations/apply-paint';
import { changeEach } from '../../editing/operations/change-each';
import type { ChosenColor } from '../../engines/paint/chosen-color';
import {
  colorConverter,
  complementColor,
  hexToRgb,
  invertColor,
  rgbToHex,
  webSafeColor,
} from '../../engines/paint/color';
import {
  COLOR_MODE_ORDER,
  COLOR_MODES,
  type ColorModeId,
  isColorMode,
  isWebSafe,
} from '../../engines/paint/color-modes';
import { isFreeformPaint } from '../../engines/paint/freeform';
import { isGradientPaint } from '../../engines/paint/gradient';
import { MIXED } from '../../engines/paint/paint';
import { tintedColor } from '../../engines/paint/swatch-link';
import { swatchById } from '../../engines/paint/swatches';
import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { fillStrokeWidget } from '../../shell/ui/fill-stroke-widget';
import { paintSwatch } from '../../shell/ui/paint-swatch';
import { iconButton, selectField } from '../../shell/ui/small-controls';
import {
  applyColorToFocusedPaint,
  focusedPaint,
  newCoalesceKey,
  paintLabel,
  selectedColor,
  shownPaintColor,
} from '../focus/focused-paint';
import { gradientStopState, selectedStop } from '../focus/gradient-stop-state';
import { panelOptionsEntry, showPanelOptions } from '../focus/panel-options';
import { recentColorsStrip } from '../focus/recent-colors';
import { newSwatchDialog } from '../swatches/new-swatch';
import { colorSliders } from './color-sliders';
import { colorSpectrum } from './color-spectrum';
import { commonChannels, type NumberChange } from './each-color';
import { hexField } from './hex-field';
import { tintRow } from './tint-row';
import '../focus/paint-panel.css';
import './color-panel.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    colorPanelOptions: boolean;
  }
}
declarePreferences({ colorPanelOptions: true });

const WEB_WARNING = 'Out of Web Color Warning: click to use the closest web color';
const GAMUT_WARNING =
  'Out of Gamut Warning: this color cannot print in the document’s CMYK profile; click to use the closest printable color';

/** Mixes the color of the focused paint with numbers, sliders and a spectrum. */
export class ColorPanel extends Panel {
  mode: ColorModeId = 'rgb';
  /** The displayed color. */
  current = '#000000';

  private coalesce = newCoalesceKey('color');
  private controls!: Controls;

  override build(): void {
    const { app } = this;
    this.mode = storedMode(app);
    this.controls = this.buildControls();
    const { recent, squares, modes, sliders, hex, gamutWarning, webWarning, tint, stopNote } = this.controls;
    const run = (id: string) => () => this.app.commands.run(id);
    const small = { size: 12 };
    const chip = (label: string, paint: Paint | null, onclick: () => unknown): HTMLElement =>
      buildElement(
        'button.color-chip',
        { type: 'button', 'aria-label': label, 'data-tip': label, onclick },
        paintSwatch(paint),
      );
    const plain = (label: string, color: string): HTMLElement =>
      chip(label, { type: 'solid', color }, () => this.applySolid(color));
    const spectrum = colorSpectrum(
      () => this.startEdit(),
      color => this.apply({ color }),
    );
    this.el.append(
      recent.el,
      buildElement(
        'div.color-main',
        buildElement(
          'div.color-paints',
          squares.el,
          iconButton('default-fill-stroke', 'Default Fill and Stroke', run('paint.default'), small),
          iconButton('swap-fill-stroke', 'Swap Fill and Stroke', run('paint.swap'), small),
        ),
        buildElement('div.color-mixer.panel-options', modes.el, sliders.el),
      ),
      buildElement(
        'div.hex-row.panel-options',
        buildElement('span', { 'aria-hidden': 'true' }, '#'),
        hex.el,
        gamutWarning,
        webWarning,
      ),
      tint.el,
      stopNote,
      buildElement(
        'div.color-quick',
        chip('None', null, () => this.applyNone()),
        plain('White', '#ffffff'),
        plain('Black', '#000000'),
        spectrum,
      ),
    );
    showPanelOptions(this, 'colorPanelOptions');
    this.app.own(gradientStopState.on('stop', () => this.visible && this.update()));
    app.prefs.on('change', ({ key }) => key === 'colorPanelMode' && this.showMode(storedMode(app)));
  }

  override update(): void {
    const { editor, controls } = this;
    this.el.inert = !this.canEdit;
    controls.recent.refresh();
    if (!editor) return;
    controls.squares.refresh();
    const { key, paint } = focusedPaint(editor);
    const mixed = paint === MIXED;
    const isSuggested = !selectedColor(paint);
    const shown = shownPaintColor(editor, key, paint);
    this.current = shown.color.toLowerCase();
    const several = mixed ? commonChannels(editor, key, this.mode) : null;
    controls.sliders.setColor(shown, { isSuggested, several });
    controls.sliders.el.classList.toggle('idle', !paint);
    controls.hex.show(mixed ? null : this.current, { isSuggested });
    controls.webWarning.hidden = mixed || isWebSafe(this.current);
    const printed = this.mode === 'cmyk' || editor.doc.root.colorMode === 'CMYK';
    controls.gamutWarning.hidden =
      !printed || !paint || mixed || !colorConverter.gamut(hexToRgb(this.current));
    const solid = paint !== MIXED && paint?.type === 'solid' ? paint : null;
    controls.tint.show(this.linkedSwatch(), solid?.tint ?? 1);
    controls.stopNote.textContent = editedPart(paint);
    controls.stopNote.hidden = !controls.stopNote.textContent;
  }

  override menu(): MenuSpec[] {
    const paint = this.editor ? focusedPaint(this.editor).paint : null;
    const colored = !!paint && paint !== MIXED;
    return [
      panelOptionsEntry(this, 'colorPanelOptions'),
      '-',
      ...COLOR_MODE_ORDER.map(id => ({
        label: COLOR_MODES[id].label,
        choice: true,
        checked: this.mode === id,
        run: () => this.setMode(id),
      })),
      '-',
      { label: 'Invert', enabled: colored, run: () => this.startAndApply(invertColor(this.current)) },
      {
        label: 'Complement',
        enabled: colored,
        run: () => this.startAndApply(complementColor(this.current)),
      },
      '-',
      {
        label: 'Create New Swatch...',
        enabled: !!this.editor && paint !== MIXED,
        run: () => newSwatchDialog(this.app),
      },
    ];
  }

  /** Switches the color model and keeps the color. */
  setMode(id: ColorModeId): void {
    this.app.prefs.set('colorPanelMode', id);
  }

  private showMode(id: ColorModeId): void {
    this.mode = id;
    this.controls.modes.set(id);
    this.controls.sliders.setMode(id);
    this.update();
  }

  /** The global swatch that the focused paint is linked to. */
  linkedSwatch(): Swatch | null {
    const { editor } = this;
    const paint = editor && focusedPaint(editor).paint;
    if (!editor || !paint || paint === MIXED || paint.type !== 'solid' || !paint.swatchId) return null;
    const swatch = swatchById(editor.doc, paint.swatchId);
    return swatch?.global && swatch.paint.type === 'solid' ? swatch : null;
  }

  /** Sets the tint of the focused paint: the percentage of its swatch's color. */
  setTint(percent: number): void {
    const { editor } = this;
    const swatch = this.linkedSwatch();
    if (!editor || swatch?.paint.type !== 'solid') return;
    const tint = percent / 100;
    const paint: Paint = {
      type: 'solid',
      ...tintedColor(swatch.paint, tint),
      swatchId: swatch.id,
      ...(tint < 1 && { tint }),
    };
    applyStyleToSelection(editor, { [editor.focusPaint]: paint }, 'Tint', this.coalesce);
    this.update();
  }

  /** Applies a color as part of the current undo step. */
  apply(color: ChosenColor): void {
    if (!this.editor) return;
    applyColorToFocusedPaint(this.editor, color, this.coalesce);
    this.update();
  }

  /** Changes one channel in each of several selected colors. */
  private changeChannel(channel: number, change: NumberChange): void {
    const { editor, mode } = this;
    if (!editor) return;
    const of = editor.focusPaint;
    changeEach(editor, 'color', { of, mode, channel, ...change }, paintLabel(of));
    this.update();
  }

  startAndApply(hex: string): void {
    this.startEdit();
    this.apply({ color: hex });
  }

  /** Applies a color as its own undo step. */
  applySolid(hex: string): void {
    if (this.editor) applyColorToFocusedPaint(this.editor, { color: hex });
  }

  private applyNone(): void {
    const { editor } = this;
    if (editor) applyStyleToSelection(editor, { [editor.focusPaint]: null }, 'None');
  }

  private startEdit(prefix = 'color'): void {
    this.coalesce = newCoalesceKey(prefix);
  }

  private buildControls() {
    const { app } = this;
    return {
      hex: hexField(color => this.startAndApply(color)),
      recent: recentColorsStrip(app),
      squares: fillStrokeWidget(app),
      sliders: colorSliders({
        mode: this.mode,
        onStart: () => this.startEdit(),
        onInput: color => this.apply(color),
        onEach: (channel, change) => this.changeChannel(channel, change),
      }),
      modes: selectField(
        'Color mode',
        COLOR_MODE_ORDER.map(id => ({ value: id, label: COLOR_MODES[id].label })),
        this.mode,
        id => isColorMode(id) && this.setMode(id),
      ),
      webWarning: iconButton('web-warning', WEB_WARNING, () =>
        this.startAndApply(webSafeColor(this.current)),
      ),
      gamutWarning: iconButton('gamut-warning', GAMUT_WARNING, () => {
        const printable = colorConverter.gamut(hexToRgb(this.current));
        if (printable) this.startAndApply(rgbToHex(printable));
      }),
      tint: tintRow(
        () => this.startEdit('tint'),
        percent => this.setTint(percent),
      ),
      stopNote: buildElement('p.panel-note', { hidden: true }),
    };
  }
}

type Controls = ReturnType<ColorPanel['buildControls']>;

function storedMode({ prefs }: App): ColorModeId {
  const id = prefs.get('colorPanelMode');
  return isColorMode(id) ? id : 'rgb';
}

/** Names the gradient stop or color point that the controls edit. */
function editedPart(paint: Paint | Mixed | null): string {
  const part = (name: string, parts: readonly unknown[]) =>
    `Editing ${name} ${selectedStop(parts) + 1} of ${parts.length}`;
  if (isGradientPaint(paint)) return part('gradient stop', paint.stops);
  return isFreeformPaint(paint) && paint.points.length ? part('color point', paint.points) : '';
}
