import { artworkReady } from '../../base/artwork-modules';
import { confirmPreset, PresetNameField, savePresetAs } from '../presets/name-preset';
import {
  normalizePdfPreset,
  PDF_ENUMS,
  PDF_STANDARDS,
  type PdfPreset,
  pdfPresetForStorage,
} from './pdf-preset';
import './pdf-presets';
import type { AskedOptions } from '../../io/exporters';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { type SettingsTabs, settingsTabs } from '../../shell/ui/settings-tabs';
import { choices, smallButton } from '../../shell/ui/small-controls';
import type { PresetToEdit } from '../presets/preset-registry';
import { presetSelect } from '../presets/preset-select';
import { SettingsForm } from '../settings/settings-form';
import { pdfOptionsPages } from './pdf-options-pages';
import { pdfOptionsSummary } from './pdf-options-summary';
import './pdf-options.css';

/** Opens the PDF Options dialog. Passwords are only used for this export. */
export async function pdfOptionsDialog(app: App, values: object): Promise<AskedOptions | undefined> {
  const dialog = await openedDialog(app, values);
  const isConfirmed = await app.dialogs.open({
    title: 'PDF Options',
    className: 'pdf-options',
    body: dialog.el,
    initialFocus: () => dialog.presets.el,
    buttons: [
      { label: 'Cancel' },
      { label: 'Export PDF', primary: true, value: true, validate: () => dialog.hasGoodPasswords() },
    ],
  });
  if (!isConfirmed) return undefined;
  return { options: { ...dialog.preset }, remembered: { ...pdfPresetForStorage(dialog.preset) } };
}

/** Opens the same dialog to edit the name and values of a preset. */
export async function pdfPresetDialog(
  app: App,
  preset: PresetToEdit<PdfPreset>,
): Promise<{ name: string; values: PdfPreset } | undefined> {
  const name = new PresetNameField(preset);
  const dialog = await openedDialog(app, preset.values, name);
  const title = preset.title || 'PDF Preset Options';
  const form = { el: dialog.el, error: dialog.error, values: () => pdfPresetForStorage(dialog.preset) };
  const answer = await confirmPreset(app, name, form, { title, className: 'pdf-options' });
  return answer && { ...answer, values: pdfPresetForStorage(normalizePdfPreset(answer.values)) };
}

/** Loads the user's own color profiles first, since the menus list them. */
async function openedDialog(app: App, values: object, name?: PresetNameField): Promise<PdfOptionsDialog> {
  await artworkReady();
  await app.iccProfiles?.load();
  return new PdfOptionsDialog(app, values, name);
}

class PdfOptionsDialog {
  readonly el: HTMLElement;
  readonly presets: ReturnType<typeof presetSelect<'pdf'>>;
  private readonly app: App;
  private readonly form: SettingsForm<PdfPreset>;
  private readonly tabs: SettingsTabs;
  private readonly summary = buildElement('div.settings-page');
  readonly error = buildElement('p.form-error', { role: 'alert' });

  /** If `name` is given, the dialog edits a preset. */
  constructor(app: App, values: object, name?: PresetNameField) {
    this.app = app;
    const unit = app.editor?.doc.root.units ?? 'pt';
    this.form = new SettingsForm(normalizePdfPreset(values), { unit, onChange: () => this.refresh() });
    const { form } = this;
    this.presets = presetSelect(app, 'pdf', {
      values: form.values,
      label: 'PDF preset',
      onPick: picked => {
        const { openPassword, permissionsPassword } = form.values;
        form.change(normalizePdfPreset({ ...picked, openPassword, permissionsPassword }));
      },
    });
    form.follow(preset => this.presets.sync(preset));
    this.tabs = settingsTabs('PDF settings', [
      ...pdfOptionsPages(app, form),
      { title: 'Summary', content: [this.summary] },
    ]);
    const save = async () => {
      if (await savePresetAs(app, 'pdf', this.preset)) this.presets.sync(this.preset);
    };
    const saving = smallButton('Save Preset…', save);
    const presets = form.row(name ? 'Based on' : 'Preset', this.presets.el, !name && saving);
    presets.classList.toggle('wide', !name);
    this.el = buildElement(
      'div.pdf-options-form',
      buildElement(
        'div.pdf-options-top',
        name && form.row('Name', name.input),
        presets,
        form.row('Standard', this.standards()),
        form.row('Compatibility', this.versions()),
      ),
      this.tabs.el,
      this.error,
    );
    form.refresh();
    this.refresh();
  }

  /** The current values of all controls. */
  get preset(): PdfPreset {
    return normalizePdfPreset(this.form.values);
  }

  hasGoodPasswords(): boolean {
    const { standard, requireOpen, openPassword, restrict, permissionsPassword } = this.preset;
    let problem = '';
    // Press-ready files have no passwords.
    if (standard === 'press') return true;
    if (requireOpen && !openPassword)
      problem = 'Enter the password to open the document, or turn the password off.';
    else if (requireOpen && restrict && openPassword && openPassword === permissionsPassword)
      problem = 'The open and permissions passwords must differ.';
    this.error.textContent = problem;
    if (problem) {
      this.tabs.show('Security');
      this.el.querySelector<HTMLElement>('input[type="password"]:enabled')?.focus();
    }
    return !problem;
  }

  private refresh(): void {
    this.error.textContent = '';
    this.summary.replaceChildren(...pdfOptionsSummary(this.app, this.preset));
  }

  private standards(): HTMLElement {
    const change = (standard: string, values: PdfPreset) => normalizePdfPreset({ ...values, standard });
    return this.form.select({ get: ({ standard }) => standard, change }, choices(PDF_STANDARDS));
  }

  private versions(): HTMLElement {
    return this.form.select(
      {
        get: ({ standard, compat }) => (standard === 'x1a' ? '1.3' : compat),
        change: compat => ({ compat: compat as PdfPreset['compat'] }),
      },
      ({ standard }) => {
        const versions = PDF_ENUMS.compat.filter(version => standard !== 'x4' || version >= '1.6');
        return (standard === 'x1a' ? ['1.3'] : versions).map(value => ({ value, label: `PDF ${value}` }));
      },
      { disabled: ({ standard }) => standard === 'x1a' },
    );
  }
}
