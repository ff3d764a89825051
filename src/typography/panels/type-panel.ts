import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { hasTypeTarget } from '../../type/attributes/type-targets';
import { buildCharacterControls } from './character-controls';
import { buildParagraphControls } from './paragraph-controls';
import type { TypeControls } from './type-control';

/** A panel of type attributes: its controls, and a note where they stand for new type. */
abstract class TypePanel extends Panel {
  protected abstract readonly optionsKey: 'characterOptions' | 'paragraphOptions';
  private controls!: TypeControls;
  private readonly note = buildElement('p.panel-note', { role: 'status' });

  protected abstract buildControls(app: App): TypeControls;
  protected abstract commands(): MenuSpec[];

  override build(): void {
    this.controls = this.buildControls(this.app);
    this.el.append(this.controls.el, this.note);
    this.showOptions();
  }

  override update(): void {
    const { app, editor } = this;
    this.controls.el.inert = !editor;
    if (editor) this.controls.refresh();
    const target = editor && hasTypeTarget(app) ? '' : 'Settings apply to new type.';
    const note = editor ? target : 'Open a document to set type.';
    if (this.note.textContent !== note) this.note.textContent = note;
  }

  override menu(): MenuSpec[] {
    const shown = this.app.prefs.get(this.optionsKey);
    const toggle = (): void => {
      this.app.prefs.set(this.optionsKey, !shown);
      this.showOptions();
    };
    return [{ label: shown ? 'Hide Options' : 'Show Options', run: toggle }, '-', ...this.commands()];
  }

  private showOptions(): void {
    this.el.classList.toggle('options-hidden', !this.app.prefs.get(this.optionsKey));
  }
}

export class CharacterPanel extends TypePanel {
  protected readonly optionsKey = 'characterOptions';

  protected buildControls(app: App): TypeControls {
    return buildCharacterControls(app);
  }

  protected commands(): MenuSpec[] {
    return [
      ...['type.allCaps', 'type.smallCaps', 'type.superscript', 'type.subscript'],
      ...['type.underline', 'type.strikethrough', 'type.underlineOptions', 'type.strikeOptions'],
      '-',
      { label: 'Kerning', submenu: ['type.kern.metrics', 'type.kern.optical', 'type.kern.none'] },
      {
        label: 'Anti-aliasing',
        submenu: ['none', 'sharp', 'crisp', 'strong'].map(mode => `type.antialias.${mode}`),
      },
      ...['type.fractionalWidths', 'type.noBreak', '-'],
      ...['type.verticalRoman', 'type.tcy', 'type.showFontHeight', 'type.showEastAsian', '-'],
      'view.snapGlyph',
      {
        label: 'Character Edit Tool',
        enabled: !!this.editor,
        run: app => app.setTool('character-edit'),
      },
      '-',
      'type.character.reset',
    ];
  }
}

export class ParagraphPanel extends TypePanel {
  protected readonly optionsKey = 'paragraphOptions';

  protected buildControls(app: App): TypeControls {
    return buildParagraphControls(app);
  }

  protected commands(): MenuSpec[] {
    const choices = (label: string, values: readonly string[]): MenuSpec => ({
      label,
      submenu: values.map(value => `type.${label.toLowerCase()}.${value}`),
    });
    return [
      ...['type.hangingPunctuation', 'type.opticalMargin', '-'],
      ...['type.justification', 'type.hyphenation', '-'],
      ...['type.composer.single', 'type.composer.every', '-'],
      choices('Kinsoku', ['none', 'soft', 'hard']),
      choices('Mojikumi', ['none', 'basic']),
      choices('Burasagari', ['none', 'standard', 'forced']),
      ...['type.showEastAsian', '-', 'type.paragraph.reset'],
    ];
  }
}
