import type { App } from '../../shell/app/app';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { buildCharacterControls } from './character-controls';
import { buildParagraphControls } from './paragraph-controls';
import type { TypeControls } from './type-control';
import { TypeControlsPanel } from './type-controls-panel';

/** A panel with optional controls that can be hidden. */
abstract class TypePanel extends TypeControlsPanel {
  protected abstract readonly optionsKey: 'characterOptions' | 'paragraphOptions';
  protected abstract commands(): MenuSpec[];

  override build(): void {
    super.build();
    this.showOptions();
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
      'type.allCaps',
      'type.smallCaps',
      'type.superscript',
      'type.subscript',
      'type.underline',
      'type.strikethrough',
      'type.underlineOptions',
      'type.strikeOptions',
      '-',
      { label: 'Kerning', submenu: ['type.kern.metrics', 'type.kern.optical', 'type.kern.none'] },
      {
        label: 'Anti-aliasing',
        submenu: ['none', 'sharp', 'crisp', 'strong'].map(mode => `type.antialias.${mode}`),
      },
      'type.fractionalWidths',
      'type.noBreak',
      '-',
      'type.verticalRoman',
      'type.tcy',
      'type.showFontHeight',
      'type.showEastAsian',
      '-',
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
      'type.hangingPunctuation',
      'type.opticalMargin',
      '-',
      'type.justification',
      'type.hyphenation',
      '-',
      'type.composer.single',
      'type.composer.every',
      '-',
      choices('Kinsoku', ['none', 'soft', 'hard']),
      choices('Mojikumi', ['none', 'basic']),
      choices('Burasagari', ['none', 'standard', 'forced']),
      'type.showEastAsian',
      '-',
      'type.paragraph.reset',
    ];
  }
}
