/*
 * Draws a small overview of the document and lets the user pan and zoom with it. Two paths are
 * kept apart: changes of the artwork raise a counter and lead to a delayed redraw, while changes
 * of the view only move the box and update the zoom controls. The map returned by the last drawing
 * converts between document and overview coordinates for both the box and the pointer. Input
 * handlers change the editor's view first and then call its `viewChanged`.
 */
import { clamp } from '../../base/numbers';
import { pointInRect } from '../../core/bounds/rects';
import { declarePreferences } from '../../core/document/preferences';
import { typedZoom, zoomText } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import { ZOOM_STEPS } from '../../core/editor/view';
import { imageLoadHook } from '../../core/render/decoded-images';
import { readThemeColors } from '../../core/render/screen/theme-colors';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { followPointer } from '../../shell/ui/follow-pointer';
import { emptyNote, iconButton } from '../../shell/ui/small-controls';
import { drawOverview, OVERVIEW, type OverviewMap, overviewMap, overviewPoint } from './overview';
import './navigator-panel.css';

interface NavigatorOptions {
  artboardOnly: boolean;
  boxColor: string;
  outline: boolean;
}

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    /**
     * Stored options may be incomplete; the `options` getter fills the gaps from the defaults.
     */
    navigator: Partial<NavigatorOptions>;
  }
}
declarePreferences({ navigator: {} });

const DEFAULTS: NavigatorOptions = { artboardOnly: false, boxColor: '#e5484d', outline: false };

/** The delay in milliseconds after the last change before the overview is redrawn. */
const QUIET = 350;

/** The slider's scale is logarithmic. */
const SLIDER_END = 1000;
/**
 * The zoom steps must be positive and ascending, as the first and last are taken as the limits.
 */
const [LOWEST, HIGHEST] = [Math.log(ZOOM_STEPS[0]), Math.log(ZOOM_STEPS.at(-1)!)];
/**
 * Equal slider distances multiply the zoom by equal factors. With limits of 0.1 and 10, the middle
 * at 500 would be 1.
 */
const zoomAtSlider = (value: number) => Math.exp(LOWEST + (value / SLIDER_END) * (HIGHEST - LOWEST));
const sliderAtZoom = (zoom: number) => ((Math.log(zoom) - LOWEST) / (HIGHEST - LOWEST)) * SLIDER_END;

/**
 * The signs are for the pan offsets, which run opposite to the box: moving the view right lowers
 * `panX`.
 */
const ARROWS: Readonly<Record<string, readonly [x: number, y: number]>> = {
  ArrowLeft: [1, 0],
  ArrowRight: [-1, 0],
  ArrowUp: [0, 1],
  ArrowDown: [0, -1],
};

/** Shows an overview of the document with a box for the visible area. */
export class NavigatorPanel extends Panel {
  private readonly canvas = buildElement('canvas', { 'aria-hidden': 'true' });
  private readonly box = buildElement('div.navigator-box');
  private readonly picture = buildElement(
    'div.navigator-picture',
    {
      role: 'group',
      tabindex: '0',
      'aria-label': 'Document overview: drag the view box or use the arrow keys to pan',
      style: { width: `${OVERVIEW.w}px`, height: `${OVERVIEW.h}px` },
      onpointerdown: event => this.startDrag(event),
      onkeydown: event => this.panByKey(event),
    },
    this.canvas,
    this.box,
  );
  private readonly slider: HTMLInputElement = buildElement('input', {
    type: 'range',
    min: 0,
    max: SLIDER_END,
    step: 1,
    'aria-label': 'Zoom',
    oninput: () => this.zoomTo(zoomAtSlider(this.slider.valueAsNumber)),
  });
  private readonly field: HTMLInputElement = buildElement('input.navigator-zoom', {
    type: 'text',
    inputmode: 'decimal',
    autocomplete: 'off',
    'aria-label': 'Zoom percentage',
    onfocus: () => this.field.select(),
    // Text that was typed but not confirmed gives way to the actual zoom.
    onblur: () => this.showZoom(),
    onkeydown: event => this.onFieldKey(event),
  });
  private readonly note = emptyNote('No document open.');
  private readonly content = buildElement(
    'div.navigator',
    this.picture,
    buildElement(
      'div.navigator-zooming',
      this.field,
      iconButton('zoom-out', 'Zoom Out', () => this.stepZoom(-1)),
      this.slider,
      iconButton('zoom-in', 'Zoom In', () => this.stepZoom(1)),
    ),
  );
  /**
   * A placeholder, so that the box can be computed before the first drawing has returned a real
   * map.
   */
  private map: OverviewMap = overviewMap({ x: 0, y: 0, w: 1, h: 1 });
  private followed: Editor | null = null;
  private unfollow: (() => void)[] = [];
  /** A counter for visible changes of the document, and its value when the overview was last drawn. */
  private looks = 1;
  /**
   * Starting below `looks` makes the first update draw.
   */
  private drawnLooks = 0;
  /**
   * 0 means that no redraw is waiting, which `update` relies on.
   */
  private timer = 0;

  override build(): void {
    const { app } = this;
    this.el.append(this.note, this.content);
    app.on('view', () => this.isSeen && this.showView());
    // Images can become ready after the overview was drawn, without any change of the document.
    app.own(
      imageLoadHook.on('ready', () => this.drawLater()),
      () => clearTimeout(this.timer),
    );
  }

  override update(): void {
    const { editor } = this;
    this.note.hidden = !!editor;
    this.content.hidden = !editor;
    // This comes before the visibility check, so that a hidden panel also lets go of the previous
    // editor's events.
    if (editor !== this.followed) this.follow(editor);
    if (!editor || !this.isSeen) return;
    this.box.style.borderColor = this.options.boxColor;
    // While a timer is waiting, drawing is left to it, so other updates during a series of changes
    // don't trigger early redraws.
    if (this.drawnLooks !== this.looks && !this.timer) this.draw(editor);
    this.showView();
  }

  override forget(editor: Editor): void {
    if (editor === this.followed) this.follow(null);
  }

  override hidden(): void {
    super.hidden();
    // Only the timer is dropped. The counters still differ, so the missed change is drawn at the
    // next update that finds the panel visible.
    this.stopWaiting();
  }

  override menu(): MenuSpec[] {
    const { artboardOnly } = this.options;
    return [
      {
        label: 'View Artboard Only',
        checked: artboardOnly,
        run: () => this.setOptions({ artboardOnly: !artboardOnly }),
      },
      '-',
      'view.zoomIn',
      'view.zoomOut',
      'view.fitArtboard',
      'view.fitAll',
      '-',
      { label: 'Panel Options...', run: () => this.askOptions() },
    ];
  }

  private get options(): NavigatorOptions {
    return { ...DEFAULTS, ...this.app.prefs.get('navigator') };
  }

  private setOptions(changed: Partial<NavigatorOptions>): void {
    // This stores the complete set, including defaults that were never changed.
    this.app.prefs.set('navigator', { ...this.options, ...changed });
    this.drawNow();
  }

  private async askOptions(): Promise<void> {
    const { boxColor, outline, artboardOnly } = this.options;
    const values = await this.app.dialogs.form<NavigatorOptions>({
      title: 'Navigator Options',
      fields: [
        { key: 'boxColor', label: 'View box color', type: 'color', value: boxColor },
        { key: 'outline', label: 'Show artwork as outlines', type: 'checkbox', value: outline },
        { key: 'artboardOnly', label: 'View Artboard Only', type: 'checkbox', value: artboardOnly },
      ],
    });
    if (values) this.setOptions(values);
  }

  /**
   * Whether the panel is actually visible. Collapsed panels, or all of them, may be hidden without a
   * notification.
   */
  private get isSeen(): boolean {
    return this.visible && this.el.checkVisibility();
  }

  private follow(editor: Editor | null): void {
    // `splice(0)` empties the list while handing out its entries, so no listener is ended twice.
    for (const end of this.unfollow.splice(0)) end();
    this.followed = editor;
    // The picture of the previous editor no longer counts as current.
    this.looks++;
    this.stopWaiting();
    if (!editor) return;
    // Document changes without a commit are ignored, so an unfinished drag doesn't cause redraws.
    // Switching artboards shows at once if only the active artboard is drawn, and otherwise waits
    // like any other change.
    this.unfollow = [
      editor.on('doc-change', ({ commit }) => commit && this.drawLater()),
      editor.on('view-options', () => this.drawLater()),
      editor.on('artboard', () => (this.options.artboardOnly ? this.drawNow() : this.drawLater())),
    ];
  }

  private drawNow(): void {
    this.looks++;
    this.stopWaiting();
    // Going through `update` keeps the checks for an editor and for visibility.
    this.update();
  }

  private drawLater(): void {
    this.looks++;
    this.stopWaiting();
    if (!this.visible) return;
    // Each change restarts the delay: changes at 0 and 200 ms lead to one redraw at 550 ms.
    this.timer = window.setTimeout(() => {
      // This must be reset first, because `update` doesn't draw while a timer is set.
      this.timer = 0;
      this.update();
    }, QUIET);
  }

  private stopWaiting(): void {
    clearTimeout(this.timer);
    this.timer = 0;
  }

  private async draw(editor: Editor): Promise<void> {
    const { doc, viewOptions } = editor;
    const { artboardOnly, outline } = this.options;
    const shown = {
      artboard: artboardOnly ? editor.artboard() : null,
      outline: outline || viewOptions.mode === 'outline',
      colors: readThemeColors(this.el),
    };
    // The state is marked as drawn before the wait, so further updates don't start a second
    // drawing of it. A later drawing overwrites the mark, which tells this one that it is no
    // longer wanted.
    const looks = (this.drawnLooks = this.looks);
    const isWanted = () => this.visible && this.drawnLooks === looks;
    try {
      const map = await drawOverview(this.canvas, doc, shown, isWanted);
      if (map) this.map = map;
      else if (this.drawnLooks === looks) this.drawnLooks = 0;
      // The new map may have another scale or offset, so the box has to be placed again.
      this.showView();
    } catch (error) {
      // The mark stays after an error, so the same state isn't tried again until something
      // changes.
      console.warn('The overview could not be drawn.', error);
    }
  }

  /** Updates the box, the slider and the field to match the view. */
  private showView(): void {
    const { editor, map, box } = this;
    if (!editor) return;
    const { x, y, w, h } = editor.view.visibleRect();
    // With a scale of 0.1 and an offset of 20, a document x of 50 lies at 25. Clamping cuts off
    // the parts of the view that extend beyond the overview.
    const left = clamp(x * map.scale + map.x, 0, OVERVIEW.w);
    const top = clamp(y * map.scale + map.y, 0, OVERVIEW.h);
    const right = clamp((x + w) * map.scale + map.x, 0, OVERVIEW.w);
    const bottom = clamp((y + h) * map.scale + map.y, 0, OVERVIEW.h);
    // A view entirely outside is clamped to a single edge, leaves no extent and hides the box.
    // Otherwise the box is at least 2 pixels in size, so it can still be seen at high zoom.
    box.hidden = right <= left || bottom <= top;
    Object.assign(box.style, {
      left: `${left}px`,
      top: `${top}px`,
      width: `${Math.max(2, right - left)}px`,
      height: `${Math.max(2, bottom - top)}px`,
    });
    this.showZoom();
  }

  private showZoom(): void {
    const { editor, slider, field } = this;
    if (!editor) return;
    const { zoom } = editor.view;
    const text = zoomText(zoom);
    // A focused control is left alone, here and below, so that it doesn't change under the user's
    // hand. Rounding to the slider's steps would otherwise shift it during a drag.
    if (document.activeElement !== slider) slider.valueAsNumber = sliderAtZoom(zoom);
    slider.setAttribute('aria-valuetext', text);
    if (document.activeElement !== field) field.value = text;
  }

  private startDrag(press: PointerEvent): void {
    const { editor, picture } = this;
    if (!editor || press.button !== 0) return;
    const { left, top } = picture.getBoundingClientRect();
    const { view } = editor;
    // The map is read for each event, so a redraw during the drag takes effect, while the position
    // of the picture is taken once.
    const at = ({ clientX, clientY }: PointerEvent) => overviewPoint(this.map, clientX - left, clientY - top);
    const center = (x: number, y: number): void => {
      view.centerOn(x, y);
      editor.viewChanged();
    };
    const from = at(press);
    const seen = view.visibleRect();
    const isInBox = pointInRect(from, seen);
    // Keep the initial distance between pointer and box, so that it doesn't jump.
    const held = isInBox
      ? { x: from.x - seen.x - seen.w / 2, y: from.y - seen.y - seen.h / 2 }
      : { x: 0, y: 0 };
    if (!isInBox) center(from.x, from.y);
    // If the box is centered on x = 200 and pressed at 150, the held distance is −50, and moving
    // the pointer to 160 centers the view on 210.
    followPointer(picture, press, event => {
      const to = at(event);
      center(to.x - held.x, to.y - held.y);
    });
  }

  private panByKey(event: KeyboardEvent): void {
    const { editor } = this;
    const direction = ARROWS[event.key];
    if (!editor || !direction) return;
    // Only arrow keys get this far; other keys keep their usual effect.
    event.preventDefault();
    event.stopPropagation();
    const { view } = editor;
    // On a canvas of 800 by 600, a key press pans by 60 pixels, or by 300 with Shift.
    const step = Math.min(view.width, view.height) * (event.shiftKey ? 0.5 : 0.1);
    view.set({ panX: view.panX + direction[0] * step, panY: view.panY + direction[1] * step });
    editor.viewChanged();
  }

  private onFieldKey(event: KeyboardEvent): void {
    const { field } = this;
    // No key typed here may reach the handlers further up, where it could act as a shortcut.
    event.stopPropagation();
    // Losing focus runs `showZoom`, which restores the text.
    if (event.key === 'Escape') field.blur();
    if (event.key !== 'Enter') return;
    const zoom = typedZoom(field.value);
    // Input that gives no positive number leaves the zoom as it is.
    if (zoom > 0) this.zoomTo(zoom);
    // `showZoom` skips the field while it has focus, so the resulting zoom is written here
    // directly.
    if (this.editor) field.value = zoomText(this.editor.view.zoom);
    field.select();
  }

  private zoomTo(zoom: number): void {
    const { editor } = this;
    if (!editor) return;
    editor.view.zoomTo(zoom);
    editor.viewChanged();
  }

  private stepZoom(direction: 1 | -1): void {
    this.editor?.view.stepZoom(direction);
    this.editor?.viewChanged();
  }
}
