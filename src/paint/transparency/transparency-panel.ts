import type { BlendMode, Node } from '../../core/document/node';
import { declarePreferences } from '../../core/document/preferences';
import type { Editor } from '../../core/editor/editor';
import { BLEND_MODES } from '../../core/render/blend-modes';
import {
  applyTransparency,
  commonTransparencyValue,
  isInKnockout,
  type TransparencyPatch,
  transparencyTargets,
} from '../../editing/operations/apply-transparency';
import { changeEach } from '../../editing/operations/change-each';
import { holdStep } from '../../editing/operations/held-step';
import { MIXED } from '../../engines/paint/paint';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { BLEND_MODE_LABELS } from '../../shell/ui/paint-swatch';
import { isSliderKey } from '../../shell/ui/slider-keys';
import { selectField } from '../../shell/ui/small-controls';
import { newCoalesceKey } from '../focus/focused-paint';
import { MaskControls } from './mask-controls';
import '../focus/paint-panel.css';
import './transparency-panel.css';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    transparencyThumbs: boolean;
    transparencyOptions: boolean;
  }
}
declarePreferences({ transparencyThumbs: true, transparencyOptions: true });

type GroupOption = 'isolate' | 'knockout' | 'knockoutShape';

/** Edits the opacity, blending mode and opacity masks of the selected objects. */
export class TransparencyPanel extends Panel {
  private readonly masks = new MaskControls(this.app);
  private readonly blending = selectField(
    'Blending mode',
    BLEND_MODES.map(value => ({ value, label: BLEND_MODE_LABELS[value] })),
    'normal',
    value => this.apply({ blendMode: value as BlendMode }, 'Blending Mode'),
  );
  private readonly opacity = numberField({
    label: 'Opacity',
    kind: 'percent',
    min: 0,
    max: 100,
    width: '4.4em',
    onCommit: (value, { live }) => {
      if (!live) this.beginEdit();
      this.applyOpacity(value);
    },
    onStep: by => this.editor && changeEach(this.editor, 'opacity', { by }, 'Opacity'),
  });
  private readonly slider: HTMLInputElement = buildElement('input', {
    type: 'range',
    min: 0,
    max: 100,
    step: 1,
    'aria-label': 'Opacity slider',
    onpointerdown: () => {
      holdStep();
      this.beginEdit();
    },
    onkeydown: event => {
      if (!isSliderKey(event)) return;
      event.stopPropagation();
      if (!event.repeat) this.beginEdit();
    },
    oninput: () => this.applyOpacity(this.slider.valueAsNumber),
  });
  private readonly isolate = this.checkBox('isolate', 'Isolate Blending');
  private readonly knockout = this.checkBox('knockout', 'Knockout Group');
  private readonly knockoutShape = this.checkBox('knockoutShape', 'Opacity & Mask Define Knockout Shape');
  private readonly options = buildElement(
    'div.transparency-options',
    this.isolate.el,
    this.knockout.el,
    this.knockoutShape.el,
  );
  private readonly thumbs = buildElement('div.transparency-thumbs', this.masks.el, this.masks.note);
  /** Groups the changes of one drag into one undo step. */
  private coalesce = newCoalesceKey('opacity');

  override build(): void {
    this.el.append(
      buildElement('div.transparency-blend', this.blending.el, this.opacity.el),
      this.slider,
      this.thumbs,
      this.options,
    );
    this.showParts();
  }

  override update(): void {
    const { editor } = this;
    this.el.inert = !this.canEdit;
    if (!editor) return;
    const mode = commonTransparencyValue(editor, 'blendMode', 'normal');
    this.blending.set(mode === MIXED ? null : mode);
    const opacity = commonTransparencyValue(editor, 'opacity', 1);
    this.opacity.set(opacity === MIXED ? opacity : opacity * 100);
    if (document.activeElement !== this.slider)
      this.slider.value = String(opacity === MIXED ? 100 : Math.round(opacity * 100));
    if (!this.thumbs.hidden) this.masks.refresh(editor);
    this.showOptions(editor);
  }

  override menu(): MenuSpec[] {
    const { prefs } = this.app;
    const part = (key: 'transparencyThumbs' | 'transparencyOptions', name: string): MenuSpec => {
      const isShown = prefs.get(key);
      const run = () => {
        prefs.set(key, !isShown);
        this.showParts();
        this.update();
      };
      return { label: `${isShown ? 'Hide' : 'Show'} ${name}`, run };
    };
    const ofNewMasks = (key: 'newMasksClip' | 'newMasksInvert', label: string): MenuSpec => {
      const checked = prefs.get(key);
      return { label, checked, run: () => prefs.set(key, !checked) };
    };
    return [
      part('transparencyThumbs', 'Thumbnails'),
      part('transparencyOptions', 'Options'),
      '-',
      'transparency.makeMask',
      'transparency.releaseMask',
      'transparency.toggleMask',
      'transparency.toggleMaskLink',
      '-',
      ofNewMasks('newMasksClip', 'New Opacity Masks Are Clipping'),
      ofNewMasks('newMasksInvert', 'New Opacity Masks Are Inverted'),
    ];
  }

  private showParts(): void {
    const { prefs } = this.app;
    this.thumbs.hidden = !prefs.get('transparencyThumbs');
    this.options.hidden = !prefs.get('transparencyOptions');
  }

  private showOptions(editor: Editor): void {
    const targets = transparencyTargets(editor);
    const groups = targets.filter(({ type }) => type === 'group');
    const inKnockout = targets.filter(node => isInKnockout(editor, node));
    const forGroups = groups.length ? '' : 'Applies to groups';
    this.isolate.show(groups, forGroups);
    this.knockout.show(groups, forGroups);
    this.knockoutShape.show(
      inKnockout,
      inKnockout.length ? '' : 'Applies to objects inside a knockout group',
    );
  }

  private beginEdit(): void {
    this.coalesce = newCoalesceKey('opacity');
  }

  private applyOpacity(percent: number): void {
    this.apply({ opacity: percent / 100 }, 'Opacity', this.coalesce);
  }

  private apply(patch: TransparencyPatch, label: string, coalesce: string | null = null): void {
    if (!this.editor) return;
    applyTransparency(this.editor, patch, label, coalesce);
    this.update();
  }

  /** A checkbox for an option that only some of the selected objects support. */
  private checkBox(key: GroupOption, label: string) {
    const box: HTMLInputElement = buildElement('input', {
      type: 'checkbox',
      onchange: () => this.apply({ [key]: box.checked || undefined }, label),
    });
    const el = buildElement('label.transparency-check', box, label);
    const show = (nodes: readonly Node[], tip: string): void => {
      const count = nodes.filter(node => node[key]).length;
      box.disabled = !nodes.length;
      box.checked = !!count && count === nodes.length;
      box.indeterminate = !!count && count < nodes.length;
      if (tip) el.dataset.tip = tip;
      else delete el.dataset.tip;
    };
    return { el, show };
  }
}
