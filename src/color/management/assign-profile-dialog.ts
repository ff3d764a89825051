import { randomToken } from '../../base/random';
import {
  listProfiles,
  profileDisplayName,
  resolveProfileId,
} from '../../engines/color/profiles/profile-registry';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { smallButton } from '../../shell/ui/small-controls';
import { colorSettingsOf } from './color-settings';
import { documentCmykProfile, documentRgbProfile } from './document-profiles';
import { assignProfile } from './embedded-profiles';
import { loadProfileFiles, profileSelect } from './profile-controls';
import './color-dialogs.css';

/**
 * Opens a dialog that assigns a profile to the active document without changing its color values. Returns
 * false if the user cancels.
 */
export async function assignProfileDialog(app: App): Promise<boolean> {
  const { editor } = app;
  if (!editor) return false;
  const { doc } = editor;
  const kind = doc.root.colorMode === 'CMYK' ? 'CMYK' : 'RGB';
  const { rgb, cmyk } = colorSettingsOf(app);
  const working = profileDisplayName(resolveProfileId(kind === 'CMYK' ? cmyk : rgb, kind));
  const current = doc.root.colorProfile ?? null;
  const own = kind === 'CMYK' ? documentCmykProfile(app, doc) : documentRgbProfile(app, doc);
  const shown = current && current !== 'none' ? current : own;
  const profiles = profileSelect(kind, shown, { attrs: { 'aria-label': 'Profile' } });

  const name = `assign-${randomToken()}`;
  const choice = (value: string, label: string, checked: boolean) => {
    const input = buildElement('input', { type: 'radio', name, value, checked });
    return { input, el: buildElement('label', input, label) };
  };
  const none = choice('none', 'Don’t color manage this document', current === 'none');
  const usual = choice('working', `Working ${kind}: ${working}`, !current);
  const chosen = choice('profile', 'Profile:', !!current && current !== 'none');
  const choose = () => {
    chosen.input.checked = true;
  };
  profiles.el.addEventListener('change', choose);
  const load = async (): Promise<void> => {
    const added = (await loadProfileFiles(app)).filter(entry => entry.kind === kind);
    profiles.refill(added.at(-1)?.id);
    if (added.length) choose();
  };
  const line = buildElement('div.assign-profile', chosen.el, profiles.el, smallButton('Load…', load));

  const answer = (await app.dialogs.open({
    title: 'Assign Profile',
    className: 'color-dialog',
    fields: [
      {
        key: 'id',
        label: 'Profile',
        value: current,
        accepts: id => id === null || id === 'none' || listProfiles(kind).some(each => each.id === id),
      },
    ],
    body: buildElement(
      'div.color-dialog-body',
      buildElement(
        'p',
        `Choose how this ${kind} document’s color numbers are interpreted. The numbers themselves do not change.`,
      ),
      buildElement(
        'div.choice-list',
        { role: 'radiogroup', 'aria-label': 'Assign profile' },
        none.el,
        usual.el,
        line,
      ),
    ),
    initialFocus: () => [none, usual, chosen].find(({ input }) => input.checked)?.input ?? null,
    buttons: [
      { label: 'Cancel' },
      {
        label: 'OK',
        primary: true,
        value: () => ({
          id: none.input.checked ? 'none' : usual.input.checked ? null : profiles.el.value,
        }),
      },
    ],
  })) as { id: string | null } | undefined;
  if (!answer) return false;
  if (answer.id !== current) assignProfile(doc, answer.id);
  return true;
}
