/*
 * Shows buttons that align, distribute and space the selected objects, with a choice of what they
 * are aligned to. The buttons and the menu only run commands by id; the alignment target is kept
 * outside the panel and read again through `alignTarget` whenever it is needed. The panel itself
 * holds just the typed spacing, which goes along as an argument when there is a key object.
 * `update` brings the controls in line with the selection, target and preferences.
 */
import { declarePreferences } from '../../core/document/preferences';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { preferenceCheck } from '../../shell/panels/preference-check';
import { buildElement } from '../../shell/ui/build-element';
import { numberField } from '../../shell/ui/number-field';
import { iconButton, panelSection, propertyRow, selectField } from '../../shell/ui/small-controls';
import { ALIGN_TO, type AlignTarget, alignTarget } from '../../tools/commands/align-target';

declare module '../../core/document/preferences' {
  interface PreferenceValues {
    alignShowOptions: boolean;
  }
}
declarePreferences({ alignShowOptions: true });

const ALIGN = ['left', 'hcenter', 'right', 'top', 'vcenter', 'bottom'].map(edge => `align.${edge}`);
const DISTRIBUTE = ['top', 'vcenter', 'bottom', 'left', 'hcenter', 'right'].map(edge => `distribute.${edge}`);
const SPACING = ['distribute.vspace', 'distribute.hspace'];

const TARGETS = [
  { value: 'selection', label: 'Align to Selection' },
  { value: 'key', label: 'Align to Key Object' },
  { value: 'artboard', label: 'Align to Artboard' },
] as const satisfies readonly { value: AlignTarget; label: string }[];

/** Aligns and distributes objects. */
export class AlignPanel extends Panel {
  /** The spacing to the key object, in points. */
  private spacing = 0;

  /**
   * These field initializers run right after the base constructor and read `this.app`, so `Panel`
   * has to set it there and must not call `build` itself.
   */
  private readonly align = this.buttons(ALIGN);
  private readonly distribute = this.buttons(DISTRIBUTE);
  private readonly space = this.buttons(SPACING);
  private readonly distance = numberField({
    ariaLabel: 'Distribute spacing',
    min: 0,
    width: 72,
    // Only remembers the number. Objects move when a spacing button is pressed.
    onCommit: value => {
      this.spacing = value;
    },
  });
  private readonly to = selectField('Align To', TARGETS, 'selection', target =>
    this.alignTo(target as AlignTarget),
  );
  private readonly note = buildElement('p.panel-note', { role: 'status' });
  private readonly preview = preferenceCheck(this.app.prefs, 'previewBounds', 'Use Preview Bounds');
  /**
   * Has to stay below the fields it uses, since initializers run from top to bottom. The sections
   * are kept in an array so that `update` can hide them together.
   */
  private readonly options = [
    panelSection(
      'Distribute Spacing',
      buildElement('div.toggle-row', this.space, propertyRow('Spacing', this.distance.el)),
    ),
    panelSection('Align To', this.to.el, this.note, this.preview.el),
  ];

  override build(): void {
    this.el.append(
      panelSection('Align Objects', buildElement('div.toggle-row', this.align)),
      panelSection('Distribute Objects', buildElement('div.toggle-row', this.distribute)),
      ...this.options,
    );
  }

  override update(): void {
    const { app, editor } = this;
    const target = alignTarget(app);
    const count = editor?.topSelection().length ?? 0;
    const enable = (buttons: readonly HTMLButtonElement[], least: number): void => {
      for (const button of buttons) button.disabled = count < least;
    };
    enable(this.align, 1);
    enable(this.distribute, 3);
    // With a key object, two are enough: one stays and the other is placed at the typed distance.
    // Even spacing needs three, because with only two there is no object between the outer ones.
    enable(this.space, target === 'key' ? 2 : 3);
    this.distance.input.disabled = target !== 'key';
    this.distance.setUnit(editor?.doc.root.units || 'pt');
    this.distance.set(this.spacing);
    this.to.set(target);
    this.preview.refresh();
    // Hides both option sections at once. The align and distribute buttons stay visible.
    for (const section of this.options) section.hidden = !app.prefs.get('alignShowOptions');
    const note = noteFor(target, count);
    // Setting the same text again would make screen readers repeat it.
    if (this.note.textContent !== note) this.note.textContent = note;
  }

  override menu(): MenuSpec[] {
    const { app } = this;
    const { prefs } = app;
    const target = alignTarget(app);
    return [
      this.optionsEntry('alignShowOptions'),
      '-',
      {
        label: 'Use Preview Bounds',
        checked: prefs.get('previewBounds'),
        run: () => prefs.set('previewBounds', !prefs.get('previewBounds')),
      },
      '-',
      ...TARGETS.map(({ value, label }) => ({
        label,
        choice: true,
        checked: target === value,
        enabled: app.commands.isEnabled(ALIGN_TO[value]),
        // Goes through `alignTo`, like the select field, so the panel is refreshed whichever way
        // the target is changed.
        run: () => this.alignTo(value),
      })),
      '-',
      {
        label: 'Cancel Key Object',
        enabled: target === 'key',
        run: () => this.alignTo('selection'),
      },
    ];
  }

  private buttons(commands: readonly string[]): HTMLButtonElement[] {
    // The icon name is derived from the command id: `align.left` gives `align-left`. An id added
    // to the lists above therefore needs a matching icon and a registered command.
    return commands.map(id =>
      iconButton(id.replace('.', '-'), this.app.commands.label(id), () => this.run(id)),
    );
  }

  /** Runs a command. A fixed spacing needs a key object; otherwise, the objects are spaced evenly. */
  private run(command: string): Promise<unknown> {
    // Both conditions are needed. With a key object and a spacing of 10, `distribute.hspace` gets
    // `{ spacing: 10 }`, while `align.left` gets no argument, and neither does `distribute.hspace`
    // with any other target.
    const isFixed = SPACING.includes(command) && alignTarget(this.app) === 'key';
    return this.app.commands.run(command, isFixed ? { spacing: this.spacing } : undefined);
  }

  /**
   * Changes the alignment target. The list is updated afterwards, because a single object can't be the key
   * object.
   */
  private async alignTo(target: AlignTarget): Promise<void> {
    // Awaited so that `update` reads the target after the command has finished, not the one before
    // it.
    await this.app.commands.run(ALIGN_TO[target]);
    this.update();
  }
}

/**
 * The key object note is given whatever the count. For other targets the tip needs at least two
 * selected objects, as a single one can't become the key; with none or one the note is empty.
 */
function noteFor(target: AlignTarget, count: number): string {
  if (target === 'key') return 'Click a selected object to change the key object.';
  return count > 1 ? 'Tip: click a selected object to make it the key object.' : '';
}
