import { formatLength, parseLength } from '../../core/document/units';
import type { Editor } from '../../core/editor/editor';
import { commonStyleValue } from '../../editing/operations/apply-paint';
import { changeEach, eachValue } from '../../editing/operations/change-each';
import { MIXED } from '../../engines/paint/paint';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { numericText } from '../../shell/ui/numeric-text';
import { segmentedControl } from '../../shell/ui/segmented-control';
import type { ApplyStroke, StrokeControls } from './stroke-panel';

const ALIGNMENTS = [
  { value: 'exact', label: 'Preserves exact dash and gap lengths', icon: 'dash-exact' },
  {
    value: 'corners',
    label: 'Aligns dashes to corners and path ends, adjusting lengths to fit',
    icon: 'dash-corners',
  },
] as const;
const FIELDS = ['dash', 'gap', 'dash', 'gap', 'dash', 'gap'];

/** The dash controls of the Stroke panel: up to three dashes and gaps. */
export function dashControls(app: App, apply: ApplyStroke): StrokeControls {
  const unit = (): string => app.editor?.doc.root.units ?? 'pt';

  const checkbox: HTMLInputElement = buildElement('input', {
    type: 'checkbox',
    onchange: () => {
      if (!checkbox.checked) apply({ dash: [] }, 'Dashed Line');
      else if (app.editor) changeEach(app.editor, 'dashedLine', {}, 'Dashed Line');
    },
  });
  const alignment = segmentedControl<'exact' | 'corners'>('Dash alignment', ALIGNMENTS, 'exact', value =>
    apply({ dashAlign: value === 'corners' ? value : undefined }, 'Dash Alignment'),
  );

  const fields = FIELDS.map((label, i) => {
    const input: HTMLInputElement = buildElement('input.dash-length', {
      type: 'text',
      inputmode: 'decimal',
      autocomplete: 'off',
      'aria-label': `${label} ${Math.floor(i / 2) + 1}`,
      onfocus: () => input.select(),
      onchange: () => commitDash(),
      onkeydown: event => {
        if (event.key !== 'Escape') event.stopPropagation();
        if (event.key !== 'Enter') return;
        commitDash();
        input.select();
      },
    });
    const text = numericText(
      input,
      length => (Number.isFinite(length) ? formatLength(length, unit()) : ''),
      typed => parseLength(typed, unit()),
    );
    const caption = buildElement('span', { 'aria-hidden': 'true' }, label);
    const el = buildElement('label.dash-field', caption, input);
    return { el, input, text };
  });

  /** Applies the pattern, which ends at the first empty field. */
  const commitDash = (): void => {
    const lengths = fields.map(({ text }) => text.read());
    const end = lengths.findIndex(length => !(length >= 0));
    const dash = end < 0 ? lengths : lengths.slice(0, end);
    // Dots are a dash of 0 followed by a gap. Wait for the gap.
    if (dash.length === 1 && dash[0] === 0) return;
    if (dash.some(length => length > 0)) apply({ dash }, 'Dash Pattern');
    if (!app.editor) return;
    // Clear values that the pattern doesn't use.
    const used = commonPattern(app.editor);
    for (const [i, { text }] of fields.entries()) text.show(used[i] ?? Number.NaN);
  };

  return {
    el: buildElement(
      'div.stroke-dashes',
      buildElement('div.dash-head', buildElement('label.dash-toggle', checkbox, 'Dashed Line'), alignment.el),
      buildElement(
        'div.dash-fields',
        fields.map(({ el }) => el),
      ),
    ),
    refresh(editor: Editor) {
      const pattern = commonPattern(editor);
      const differs = isMixed(editor);
      const dashed = differs || pattern.length > 0;
      checkbox.indeterminate = differs && eachValue(editor, 'dash').some(dash => !dash?.length);
      checkbox.checked = dashed && !checkbox.indeterminate;
      alignment.set(commonStyleValue(editor, 'dashAlign') === 'corners' ? 'corners' : 'exact');
      for (const button of alignment.el.querySelectorAll('button')) button.disabled = !dashed;
      fields.forEach(({ input, text }, i) => {
        input.disabled = !dashed;
        text.follow(pattern[i] ?? Number.NaN);
      });
    },
  };
}

const isMixed = (editor: Editor) => commonStyleValue(editor, 'dash') === MIXED;

function commonPattern(editor: Editor): readonly number[] {
  const dash = commonStyleValue(editor, 'dash');
  return dash === MIXED ? [] : (dash ?? []);
}
