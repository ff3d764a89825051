/*
 * Opens a modal form for the color settings and stores the result in the preferences when the user
 * confirms. The controls themselves hold the edited values: `read` turns them into normalized
 * settings, and `refresh` uses that result to update the preset menu, the hue strip and the gray
 * sentence. Choosing a preset or loading a file goes the other way, through `fill`, which sets the
 * controls and then refreshes. While the dialog is open, profile and proof events also trigger
 * updates, and these subscriptions end when it closes.
 */
import type { RenderingIntent } from '../../engines/color/icc/profile-model';
import { profileEvents, resolveProfileId } from '../../engines/color/profiles/profile-registry';
import { colorTransform } from '../../engines/color/profiles/profile-transforms';
import { deliverFiles } from '../../files/deliver-files';
import { pickWithInput } from '../../files/pick-files';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { headedGroup } from '../../shell/ui/form-dialog';
import { type Checkbox, formKit } from '../../shell/ui/form-kit';
import { choices, smallButton } from '../../shell/ui/small-controls';
import { proofEvents } from '../proof/prepared-transforms';
import {
  CMYK_POLICIES,
  COLOR_SETTINGS_FILE,
  COLOR_SETTINGS_PRESETS,
  type ColorSettings,
  colorSettingsForPreset,
  colorSettingsOf,
  INTENT_LABELS,
  normalizeColorSettings,
  PROFILE_POLICIES,
  type ProfilePolicy,
  RGB_POLICIES,
  readColorSettings,
  writeColorSettings,
} from './color-settings';
import { drawPrintedHuesStrip } from './printed-hues';
import { profileSelect } from './profile-controls';
import { profileManagerDialog } from './profile-manager';
import './color-dialogs.css';

/** Help texts for the focused control. */
const COLOR_SETTINGS_HELP = {
  preset: 'A named combination of the settings below. Changing any setting makes it Custom.',
  rgb: 'The RGB profile documents without their own use: how their RGB numbers are interpreted.',
  cmyk: 'The CMYK profile (a press model or an ICC output profile) used for CMYK conversion, separations, proofs and print output.',
  policyRgb:
    'What to do with RGB documents that carry a different profile when they open, and with artwork pasted from them.',
  policyCmyk:
    'What to do with CMYK documents that carry a different profile when they open, and with artwork pasted from them.',
  ask: 'Ask before applying the policy, so each document can be handled individually.',
  askPaste:
    'Ask whether pasted artwork from a document with another profile keeps its appearance or its color numbers.',
  profiles:
    'Load ICC profiles (.icc, .icm) to use as working spaces, document profiles, proof devices and output profiles.',
  intent: 'How colors the press cannot print are brought into its range.',
  bpc: 'Map the darkest color of the screen to the richest black of the press, keeping shadow detail.',
} as const;

const STRIP_TEXT = 'Hues on screen (top) and as the CMYK working space prints them (bottom)';

/**
 * Edits the color settings for documents without their own profile. Returns the new settings, or null if the
 * user cancels.
 */
export async function colorSettingsDialog(app: App): Promise<ColorSettings | null> {
  const form = new ColorSettingsForm(app);
  // Both events can arrive while the dialog is open. A loaded profile affects the profile menus,
  // so these are refilled, while `ready` just needs the previews drawn again.
  const off = [
    profileEvents.on('loaded', () => form.refillProfiles()),
    proofEvents.on('ready', () => form.refresh()),
  ];
  try {
    const settings = (await app.dialogs.open({
      title: 'Color Settings',
      className: 'color-settings',
      body: form.el,
      initialFocus: () => form.preset,
      buttons: [{ label: 'Cancel' }, { label: 'OK', primary: true, value: () => form.read() }],
    })) as ColorSettings | undefined;
    // Cancel carries no value, so the result is undefined and the preferences stay as they were.
    if (!settings) return null;
    // The preset id is stored too, but `colorSettingsOf` derives it again on every read, so it
    // can't disagree with the other values.
    app.prefs.set('colorSettings', settings);
    return settings;
  } finally {
    // Runs on OK, on Cancel and when opening fails. Otherwise the emitters would keep updating the
    // form of a closed dialog.
    for (const end of off) end();
  }
}

class ColorSettingsForm {
  readonly el: HTMLElement;
  readonly preset: HTMLSelectElement;
  private readonly app: App;
  private readonly rgb;
  private readonly cmyk;
  private readonly policyRgb: HTMLSelectElement;
  private readonly policyCmyk: HTMLSelectElement;
  private readonly intent: HTMLSelectElement;
  /**
   * The keys equal the field names in `ColorSettings`, which lets `fill` copy the values in a
   * loop.
   */
  private readonly checks: Readonly<Record<'askOpen' | 'askPaste' | 'askMissing' | 'bpc', Checkbox>>;
  private readonly strip = buildElement('canvas.printed-hues', {
    width: 360,
    height: 36,
    role: 'img',
    'aria-label': STRIP_TEXT,
  });
  private readonly gray = buildElement('p.color-note');
  /**
   * The status role makes this a live region, so screen readers announce the help text when focus
   * moves to another setting.
   */
  private readonly help = buildElement(
    'p.color-help',
    { role: 'status' },
    'Point at a setting to see what it does.',
  );

  constructor(app: App) {
    this.app = app;
    // These settings are already normalized. If nothing is stored yet, the form starts with the
    // defaults.
    const settings = colorSettingsOf(app);
    const presets = Object.entries(COLOR_SETTINGS_PRESETS).map(([value, { label }]) => ({ value, label }));
    // Custom is not among the presets but needs an option here, because normalizing returns
    // `custom` for values that match none of them.
    this.preset = formKit.select([...presets, { value: 'custom', label: 'Custom' }], settings.preset);
    this.rgb = profileSelect('RGB', settings.rgb);
    this.cmyk = profileSelect('CMYK', settings.cmyk, { outputOnly: true });
    const policies = (ids: readonly ProfilePolicy[], value: ProfilePolicy) =>
      formKit.select(
        ids.map(id => ({ value: id, label: PROFILE_POLICIES[id] })),
        value,
      );
    this.policyRgb = policies(RGB_POLICIES, settings.policyRgb);
    this.policyCmyk = policies(CMYK_POLICIES, settings.policyCmyk);
    this.intent = formKit.select(choices(INTENT_LABELS), settings.intent);
    this.checks = {
      askOpen: formKit.checkbox('Ask when opening', settings.askOpen),
      askPaste: formKit.checkbox('Ask when pasting', settings.askPaste),
      askMissing: formKit.checkbox('Ask when opening documents without a profile', settings.askMissing),
      bpc: formKit.checkbox('Use black point compensation', settings.bpc),
    };
    // Must come after all controls are created, since the layout places them, and before the
    // listener below, which needs the element.
    this.el = this.layOut();
    this.preset.addEventListener('change', event => {
      // The event would otherwise bubble to the form's listener and refresh everything a second
      // time.
      event.stopPropagation();
      const chosen = colorSettingsForPreset(this.preset.value);
      // Custom has no values to fill in. The refresh then selects whatever the controls match, so
      // choosing Custom while they hold the default values returns the menu to General Purpose.
      if (chosen) this.fill(chosen);
      else this.refresh();
    });
    this.el.addEventListener('change', () => this.refresh());
    this.refresh();
  }

  /**
   * Leaves out the preset, which normalizing derives from the rest. With the default values,
   * changing the intent to perceptual gives `custom`, and also changing RGB to `p3` gives `wide`.
   * Values that aren't valid choices are replaced by their defaults.
   */
  read(): ColorSettings {
    const { checks } = this;
    return normalizeColorSettings({
      rgb: this.rgb.el.value,
      cmyk: this.cmyk.el.value,
      policyRgb: this.policyRgb.value,
      policyCmyk: this.policyCmyk.value,
      askOpen: checks.askOpen.input.checked,
      askPaste: checks.askPaste.input.checked,
      askMissing: checks.askMissing.input.checked,
      intent: this.intent.value,
      bpc: checks.bpc.input.checked,
    });
  }

  refillProfiles(): void {
    this.rgb.refill();
    this.cmyk.refill();
    this.refresh();
  }

  /**
   * Setting controls from code fires no change event, so the refresh at the end is required. The
   * preset of the given settings is not copied, because the refresh derives it.
   */
  private fill(settings: ColorSettings): void {
    this.rgb.refill(settings.rgb);
    this.cmyk.refill(settings.cmyk);
    this.policyRgb.value = settings.policyRgb;
    this.policyCmyk.value = settings.policyCmyk;
    this.intent.value = settings.intent;
    for (const key of ['askOpen', 'askPaste', 'askMissing', 'bpc'] as const)
      this.checks[key].input.checked = settings[key];
    this.refresh();
  }

  /**
   * Brings everything derived from the controls up to date. Setting the preset menu here fires no
   * change event, so this can't trigger itself.
   */
  refresh(): void {
    const settings = this.read();
    this.preset.value = settings.preset;
    drawPrintedHuesStrip(this.strip, settings);
    this.gray.textContent = this.describeGray(settings);
  }

  /**
   * Takes the CMYK id from the menu and not from the settings, where normalizing may have put the
   * default in place of an unknown id.
   */
  private describeGray({ rgb, intent, bpc }: ColorSettings): string {
    // The selected profile may be missing. No other profile must be described in its place.
    const chosen = this.cmyk.el.selectedOptions[0]?.text === 'Missing profile' ? '' : this.cmyk.el.value;
    const options: { intent: RenderingIntent; bpc: boolean } = { intent, bpc };
    const transform = chosen && colorTransform(resolveProfileId(rgb, 'RGB'), chosen, options);
    if (!transform) return 'This profile cannot be converted to.';
    // The transform works with fractions from 0 to 1. A result of 0.514, 0.402, 0.398, 0.06 reads
    // as C51 M40 Y40 K6.
    const [c, m, y, k] = transform.convert([0.5, 0.5, 0.5]).map(value => Math.round(value * 100));
    return `50% gray separates as C${c} M${m} Y${y} K${k}.`;
  }

  private layOut(): HTMLElement {
    const { checks, rgb, cmyk } = this;
    const group = (title: string, ...rows: HTMLElement[]) => {
      const el = headedGroup(title);
      el.append(...rows);
      return el;
    };
    // Returns the element it was given, so that calls can be nested in the layout below. The text
    // stays until another setting is focused or pointed at.
    const described = <E extends HTMLElement>(el: E, key: keyof typeof COLOR_SETTINGS_HELP): E => {
      const tell = () => {
        this.help.textContent = COLOR_SETTINGS_HELP[key];
      };
      // Unlike `focus`, `focusin` bubbles, so a whole row reacts when the control inside it gets
      // focus.
      el.addEventListener('focusin', tell);
      el.addEventListener('pointerenter', tell);
      return el;
    };
    const mismatches = buildElement(
      'div.form-checks',
      described(checks.askOpen.el, 'ask'),
      described(checks.askPaste.el, 'askPaste'),
    );
    // For content that is not one labelable control, such as the canvas or a pair of checkboxes.
    // The group role and its label give assistive technology the name that the plain span can't.
    const plainRow = (label: string, el: HTMLElement) =>
      buildElement(
        'div.form-row',
        { role: 'group', 'aria-label': label },
        buildElement('span.form-label', label),
        buildElement('div.form-control', el),
      );
    const profiles = described(
      smallButton('Profiles…', () => this.manageProfiles()),
      'profiles',
    );
    const presetRow = formKit.row('Settings', this.preset, {
      beside: [smallButton('Load…', () => this.load()), smallButton('Save…', () => this.save())],
    });
    return buildElement(
      'div.dialog-form',
      buildElement(
        'div.form-rows',
        described(presetRow, 'preset'),
        group(
          'Working Spaces',
          described(formKit.row('RGB', rgb.el), 'rgb'),
          described(formKit.row('CMYK', cmyk.el), 'cmyk'),
          buildElement('div.form-row', buildElement('div.form-control.color-under', profiles)),
          buildElement('div.form-row', this.gray),
          plainRow('Printed hues', this.strip),
        ),
        group(
          'Color Management Policies',
          described(formKit.row('RGB', this.policyRgb), 'policyRgb'),
          described(formKit.row('CMYK', this.policyCmyk), 'policyCmyk'),
          plainRow('Profile mismatches', mismatches),
          plainRow('Missing profiles', described(checks.askMissing.el, 'ask')),
        ),
        group(
          'Conversion Options',
          described(formKit.row('Intent', this.intent), 'intent'),
          described(checks.bpc.el, 'bpc'),
        ),
        group('Description', this.help),
      ),
    );
  }

  private async manageProfiles(): Promise<void> {
    await profileManagerDialog(this.app);
    // The manager may have changed more than the `loaded` event reports, so the menus are refilled
    // once it closes.
    this.refillProfiles();
  }

  /**
   * Fills the form without touching the preferences, so Cancel still discards a loaded file.
   * Fields missing from the file get their defaults: one that holds just an intent resets
   * everything else.
   */
  private async load(): Promise<void> {
    const [file] = await pickWithInput('.json,application/json', { multiple: false });
    if (!file) return;
    const settings = readColorSettings(await file.text().catch(() => ''));
    if (settings) this.fill(settings);
    else this.app.notify('This file does not hold color settings.', { error: true });
  }

  /**
   * Saves what the form shows now, including edits not yet confirmed with OK.
   */
  private async save(): Promise<void> {
    const blob = writeColorSettings(this.read());
    const message = await deliverFiles(this.app, [{ name: COLOR_SETTINGS_FILE, blob }]);
    if (message) this.app.notify(message, { polite: true });
  }
}
