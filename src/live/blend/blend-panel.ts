import { lerp, roundTo } from '../../base/numbers';
import type { DocumentView } from '../../core/document/document-view';
import type { Node } from '../../core/document/node';
import { changeInStep, holdStep } from '../../editing/operations/held-step';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { isSliderKey } from '../../shell/ui/slider-keys';
import { iconButton, panelSection, propertyRow, selectField } from '../../shell/ui/small-controls';
import { changeBlends } from './blend-actions';
import {
  applyEasing,
  BLEND_COLOR_MODES,
  BLEND_DEFAULTS,
  BLEND_ORIENTATIONS,
  BLEND_SPACINGS,
  type BlendOptions,
  blendOptionsOf,
  currentBlendOptions,
  EASING_OPTIONS,
  MAX_BLEND_STEPS,
  MIN_BLEND_DISTANCE,
} from './blend-options';
import { blendKeyObjects } from './blend-steps';
import { blendMixColors } from './mix-style';
import { selectedBlendGroups } from './selected-blends';
import './blend-panel.css';

/** The preview colors if no blend with solid colors is selected. */
const SAMPLE_COLORS = ['#e5484d', '#3e7bfa'] as const;
const MOST_DOTS = 14;
const DOTS = 9;

/** Edits the options of the selected blends, or the defaults for new ones. */
export class BlendPanel extends Panel {
  private readonly note = buildElement('p.panel-note', { role: 'status' });
  private readonly spacing = this.choice('spacing', 'Spacing', BLEND_SPACINGS);
  private readonly steps = numberField({
    label: 'Steps',
    kind: 'number',
    integer: true,
    min: 1,
    max: MAX_BLEND_STEPS,
    onCommit: (steps, { live }) => this.apply({ steps }, live),
  });
  private readonly distance = numberField({
    label: 'Distance',
    min: MIN_BLEND_DISTANCE,
    onCommit: (distance, { live }) => this.apply({ distance }, live),
  });
  private readonly orientations = BLEND_ORIENTATIONS.map(({ value, label, icon }) => ({
    value,
    el: iconButton(icon, label, () => this.apply({ orientation: value }), { pressed: false }),
  }));
  private readonly direction = iconButton('blend-reverse-stack', 'Reverse Front to Back', () =>
    this.app.commands.run('blend.reverseFrontToBack'),
  );
  private readonly easing = this.choice('easing', 'Spacing curve', EASING_OPTIONS);
  private readonly strength: HTMLInputElement = buildElement('input', {
    type: 'range',
    min: 0,
    max: 100,
    step: 1,
    'aria-label': 'Strength',
    onpointerdown: () => holdStep(),
    onkeydown: event => isSliderKey(event) && event.stopPropagation(),
    oninput: () => this.apply({ easeAmount: this.strength.valueAsNumber / 100 }, true),
  });
  private readonly strengthText = buildElement('output.blend-strength');
  private readonly easeColor: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    onchange: () => this.apply({ easeColor: this.easeColor.checked }),
  });
  private readonly colorMode = this.choice('colorMode', 'Colors', BLEND_COLOR_MODES);
  private readonly spacingPreview = buildElement('div.blend-spacing', { role: 'img' });
  private readonly colorPreview = buildElement('div.blend-colors', { role: 'img' });
  private readonly actions = {
    reverse: this.action('blend.reverseSpine', 'Reverse Spine'),
    replace: this.action('blend.replaceSpine', 'Replace Spine'),
    expand: this.action('blend.expand', 'Expand'),
    release: this.action('blend.release', 'Release'),
    make: this.action('blend.make', 'Make'),
  };

  override build(): void {
    const { reverse, replace, expand, release, make } = this.actions;
    const buttons = (...content: ElementChild[]) => buildElement('div.toggle-row', content);
    const general = [
      this.note,
      propertyRow('Spacing', this.spacing.el),
      this.steps.el,
      this.distance.el,
      propertyRow(
        'Orientation',
        buildElement(
          'div',
          this.orientations.map(({ el }) => el),
        ),
      ),
      propertyRow('Direction', this.direction),
    ];
    this.el.append(
      buildElement('section.panel-section', general),
      panelSection(
        'Easing',
        propertyRow('Spacing curve', this.easing.el),
        propertyRow('Strength', buildElement('div.blend-slider', this.strength, this.strengthText)),
        buildElement('label.check-row', this.easeColor, 'Ease colors too'),
        this.spacingPreview,
      ),
      panelSection('Appearance', propertyRow('Colors', this.colorMode.el), this.colorPreview),
      panelSection('Spine Controls', buttons(reverse.el, replace.el)),
      panelSection('Quick Actions', buttons(expand.el, release.el, make.el)),
    );
  }

  override update(): void {
    const { editor, app } = this;
    const options = this.options();
    const blends = selectedBlendGroups(editor);
    const text = this.status(blends.length);
    if (this.note.textContent !== text) this.note.textContent = text;
    this.spacing.set(options.spacing);
    this.steps.el.hidden = options.spacing !== 'steps';
    this.steps.set(options.steps);
    this.distance.el.hidden = options.spacing !== 'distance';
    this.distance.setUnit(editor?.doc.root.units ?? 'pt');
    this.distance.set(options.distance);
    for (const { value, el } of this.orientations) el.ariaPressed = String(value === options.orientation);
    this.direction.disabled = !blends.length;
    this.easing.set(options.easing);
    const percent = Math.round(options.easeAmount * 100);
    this.strength.value = String(percent);
    this.strengthText.textContent = `${percent}%`;
    this.strength.disabled = options.easing === 'linear';
    this.easeColor.checked = options.easeColor;
    this.colorMode.set(options.colorMode);
    this.showPreviews(
      options,
      (blends.length && blendEndColors(editor!.doc, editor!.doc.get(blends[0])!)) || SAMPLE_COLORS,
    );
    for (const { id, el } of Object.values(this.actions)) el.disabled = !app.commands.isEnabled(id);
  }

  override menu(): MenuSpec[] {
    const { prefs } = this.app;
    return [
      'blend.options',
      '-',
      'blend.make',
      'blend.release',
      'blend.expand',
      '-',
      'blend.replaceSpine',
      'blend.reverseSpine',
      'blend.reverseFrontToBack',
      '-',
      {
        label: 'Use for New Blends',
        enabled: selectedBlendGroups(this.editor).length > 0,
        run: () => prefs.set('blendOptions', this.options()),
      },
      { label: 'Reset Options', run: () => this.apply(BLEND_DEFAULTS) },
    ];
  }

  /** Returns the options of the first selected blend, or the defaults for new ones. */
  private options(): BlendOptions {
    const [id] = selectedBlendGroups(this.editor);
    return id ? blendOptionsOf(this.editor!.doc.get(id)) : currentBlendOptions(this.app);
  }

  private apply(change: Partial<BlendOptions>, isContinuous = false): void {
    const { editor, app } = this;
    const ids = selectedBlendGroups(editor);
    if (ids.length) {
      const key = isContinuous ? `blend-panel-${ids.join(',')}` : null;
      changeInStep(editor!.doc, 'Blend Options', key, () => changeBlends(editor!, ids, change));
    } else app.prefs.set('blendOptions', { ...currentBlendOptions(app), ...change });
    this.update();
  }

  private status(blends: number): string {
    const { editor } = this;
    if (!editor) return 'No document open.';
    if (blends) return `${blends === 1 ? 'Blend' : `${blends} blends`} selected: changes apply right away.`;
    if (editor.topSelection().length >= 2)
      return 'Choose Make to blend the selected objects. These options apply to new blends.';
    return 'Select a blend, or two or more objects to blend. These options apply to new blends.';
  }

  private showPreviews(options: BlendOptions, [from, to]: readonly [string, string]): void {
    const { spacing, steps, easing, easeAmount, easeColor, colorMode } = options;
    const count = spacing === 'steps' ? Math.min(MOST_DOTS, Math.max(1, Math.round(steps))) : DOTS;
    const even = Array.from({ length: count }, (_, i) => (i + 1) / (count + 1));
    const eased = even.map(t => applyEasing(t, easing, easeAmount));
    const mark = (kind: string, t: number) =>
      buildElement(`span.${kind}`, { style: { left: `${roundTo(lerp(0, 100, t), 2)}%` } });
    this.spacingPreview.replaceChildren(mark('key', 0), ...eased.map(t => mark('step', t)), mark('key', 1));
    const curve = EASING_OPTIONS.find(({ value }) => value === easing)!.label;
    this.spacingPreview.ariaLabel = `Step spacing preview: ${easing === 'linear' ? 'even' : curve}`;
    this.colorPreview.replaceChildren(
      ...[0, ...(easeColor ? eased : even), 1].map(t =>
        buildElement('span', { style: { background: blendMixColors(from, to, t, colorMode) } }),
      ),
    );
    this.colorPreview.ariaLabel = `Step colors from ${from} to ${to}`;
  }

  private choice<K extends 'spacing' | 'easing' | 'colorMode'>(
    key: K,
    label: string,
    options: readonly { value: BlendOptions[K]; label: string }[],
  ) {
    return selectField(label, options, options[0].value, value => this.apply({ [key]: value }));
  }

  private action(id: string, label: string): { id: string; el: HTMLButtonElement } {
    const run = () => this.app.commands.run(id);
    return { id, el: buildElement('button.btn', { type: 'button', onclick: run }, label) };
  }
}

/** Returns the solid colors of the first and last object of a blend, or null if one of them has none. */
function blendEndColors(doc: DocumentView, blend: Node): [string, string] | null {
  const keys = blendKeyObjects(doc, blend);
  const [from, to] = [keys[0], keys.at(-1)].map(key => key && solidFill(doc, key));
  return from && to ? [from, to] : null;
}

function solidFill(doc: DocumentView, node: Node): string | null {
  let inner: Node | undefined = node;
  while (inner && !inner.fill && inner.children) inner = doc.get(inner.children[0]);
  return inner?.fill?.type === 'solid' ? inner.fill.color : null;
}
