import type { RenderingIntent } from '../../engines/color/icc/profile-model';
import { listProfiles, profileDisplayName } from '../../engines/color/profiles/profile-registry';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { headedGroup } from '../../shell/ui/form-dialog';
import { formKit } from '../../shell/ui/form-kit';
import { choices, optionElements, type SelectOption, smallButton } from '../../shell/ui/small-controls';
import { INTENT_LABELS } from '../management/color-settings';
import { documentCmykProfile } from '../management/document-profiles';
import { loadProfileFiles, PROFILE_SOURCE_LABELS } from '../management/profile-controls';
import { customProofSettings, type ProofCondition } from './proof-condition';
import '../management/color-dialogs.css';

const OWN_PRESS = 'cmyk:document';

/** Opens the dialog for the custom proof setup. Returns null if the user cancels. */
export async function customizeProofDialog(app: App): Promise<ProofCondition | null> {
  const condition = customProofSettings(app);
  const device = buildElement('select.select');
  const refill = (value: string): void => {
    const options = deviceOptions(app);
    device.replaceChildren(...optionElements(options));
    device.value = options.some(option => option.value === value) ? value : OWN_PRESS;
  };
  refill(condition.device);
  const preserve = formKit.checkbox('Preserve RGB numbers', condition.preserve);
  const intent = formKit.select(choices(INTENT_LABELS), condition.intent);
  const paper = formKit.checkbox('Simulate paper color', condition.paper);
  const black = formKit.checkbox('Simulate black ink', condition.black);

  const enable = (): void => {
    const isRgb = device.value.startsWith('rgb:');
    preserve.input.disabled = !isRgb;
    intent.disabled = isRgb && preserve.input.checked;
    paper.input.disabled = isRgb;
    // Paper color can only be simulated together with black ink.
    if (paper.input.checked) black.input.checked = true;
    black.input.disabled = isRgb || paper.input.checked;
    for (const { el, input } of [preserve, paper, black]) el.classList.toggle('disabled', input.disabled);
  };
  const load = async (): Promise<void> => {
    const added = (await loadProfileFiles(app)).findLast(({ kind }) => kind === 'CMYK' || kind === 'RGB');
    refill(added ? `${added.kind.toLowerCase()}:${added.id}` : device.value);
    enable();
  };
  const display = headedGroup('Display Options (On-Screen)');
  display.append(buildElement('div.form-checks', paper.el, black.el));
  const body = buildElement(
    'div.dialog-form',
    buildElement(
      'div.form-rows',
      formKit.row('Device to simulate', device, { beside: smallButton('Load…', load) }),
      preserve.el,
      formKit.row('Rendering intent', intent),
      display,
    ),
  );
  body.addEventListener('change', enable);
  enable();
  const read = (): ProofCondition => ({
    device: device.value,
    preserve: preserve.input.checked,
    intent: intent.value as RenderingIntent,
    paper: paper.input.checked,
    black: black.input.checked,
  });
  const result = (await app.dialogs.open({
    title: 'Customize Proof Condition',
    className: 'color-settings',
    body,
    initialFocus: () => device,
    buttons: [{ label: 'Cancel' }, { label: 'OK', primary: true, value: read }],
  })) as ProofCondition | undefined;
  if (result) app.prefs.set('proofCustom', result);
  return result ?? null;
}

/** Returns all available output and screen profiles. */
function deviceOptions(app: App): SelectOption[] {
  const own = profileDisplayName(documentCmykProfile(app, app.editor?.doc));
  const options = (kind: 'CMYK' | 'RGB') =>
    listProfiles(kind, { outputOnly: kind === 'CMYK' }).map(({ id, name, source }) => ({
      value: `${kind.toLowerCase()}:${id}`,
      label: name,
      group: `${kind}: ${PROFILE_SOURCE_LABELS[source]}`,
    }));
  return [{ value: OWN_PRESS, label: `Document CMYK (${own})` }, ...options('CMYK'), ...options('RGB')];
}
