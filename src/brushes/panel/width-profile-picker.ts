/*
 * Builds the control that shows, changes and flips the width profile of the selected strokes. The
 * caller places `el` and calls `refresh` when the selection or its strokes change, since nothing
 * here listens for that. The main button opens a popover that lists the profiles and has buttons
 * to add, delete and reset the user's own. `focused` links the list to the Delete button, which
 * acts on the option that had the focus last.
 */
import { flipProfileAcross, flipProfileAlong } from '../../engines/brushes/width-profile';
import { MIXED } from '../../engines/paint/paint';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { openPopover } from '../../shell/ui/popover';
import { iconButton, propertyRow } from '../../shell/ui/small-controls';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import { applyWidthProfile, currentWidthProfile } from '../apply-width-profile';
import { profilePreview } from './profile-preview';
import { addToProfilesFlow, allWidthProfiles, nameWidthProfile } from './width-profile-list';
import './width-profile-picker.css';

const STEPS = { ArrowUp: -1, ArrowDown: 1 };

/** Builds the control for the width profile of the selected strokes, with buttons to flip it. */
export function widthProfilePicker(app: App): { el: HTMLElement; refresh(): void } {
  const open: HTMLButtonElement = buildElement('button.profile-picker', {
    type: 'button',
    'aria-haspopup': 'listbox',
    onclick: () => openProfileList(app, open),
  });
  const flipAlong = iconButton('flip-along', 'Flip Along', () =>
    applyWidthProfile(app.editor!, flipProfileAlong, 'Flip Profile Along'),
  );
  const flipAcross = iconButton('flip-across', 'Flip Across', () =>
    applyWidthProfile(app.editor!, flipProfileAcross, 'Flip Profile Across'),
  );
  // The profile and name drawn last. A name is a string, so the empty list never matches and the
  // first `refresh` draws.
  let shown: unknown[] = [];
  const refresh = (): void => {
    const profile = currentWidthProfile(app.editor);
    // Undefined, null and mixed profiles have no single shape, so they can't be flipped and are
    // previewed as a uniform width.
    const plain = !profile || profile === MIXED;
    const { name } = nameWidthProfile(app, profile);
    // Only undefined disables the button. Null and mixed profiles can still be replaced by
    // another.
    open.disabled = profile === undefined;
    flipAlong.disabled = flipAcross.disabled = plain;
    open.ariaLabel = `Width profile: ${name}`;
    open.dataset.tip = `Profile: ${name}`;
    // Skips rebuilding the preview if nothing changed. The profile is compared by identity, and
    // the name too because a profile can be saved or deleted while the stroke stays the same.
    if (profile === shown[0] && name === shown[1]) return;
    shown = [profile, name];
    open.replaceChildren(
      profilePreview(plain ? null : profile, { w: 84, h: 16 }),
      buildElement('span', name),
    );
  };
  return { el: buildElement('div.profile-row', open, flipAlong, flipAcross), refresh };
}

/** Builds the width profile row of the Stroke panel. */
export function widthProfileSection(app: App): { el: HTMLElement; refresh(): void } {
  const { el, refresh } = widthProfilePicker(app);
  return { el: propertyRow('Profile', el), refresh };
}

/** Opens the list of profiles. The user's own profiles can be deleted there. */
function openProfileList(app: App, button: HTMLButtonElement): void {
  const { editor, prefs } = app;
  if (!editor) return;
  const profiles = allWidthProfiles(app);
  // Mixed and custom profiles match no option, so none is shown as selected and the focus starts
  // at the first one.
  const current = nameWidthProfile(app, currentWidthProfile(editor)).id;
  let focused = profiles.find(({ id }) => id === current) ?? profiles[0];

  const options = profiles.map(profile =>
    buildElement(
      'button.profile-option',
      {
        type: 'button',
        role: 'option',
        'aria-selected': String(profile.id === current),
        'data-autofocus': profile === focused,
        // `remove` and `popover` are declared further down. That works because these handlers run
        // only once the popover is open.
        onfocus: () => {
          focused = profile;
          remove.disabled = !profile.saved;
        },
        onclick: () => {
          popover.close();
          applyWidthProfile(editor, profile.points);
          button.focus();
        },
      },
      profilePreview(profile.points, { w: 96, h: 18 }),
      buildElement('span', profile.name),
    ),
  );
  // Makes the list one tab stop, at the option that gets the focus first. The arrow keys move on
  // from there.
  setTabStop(options, options[profiles.indexOf(focused)]);
  const action = (label: string, disabled: boolean, run: () => unknown) =>
    buildElement(
      'button.btn.small',
      {
        type: 'button',
        disabled,
        // Closes the popover before running, so a dialog opened by the action doesn't compete with
        // it.
        onclick: () => {
          popover.close();
          return run();
        },
      },
      label,
    );
  // Reads `focused` at the time of the click. Moving the focus from the list to this button
  // doesn't change it, so the last focused option is deleted.
  const remove = action('Delete Profile', !focused.saved, () => {
    prefs.set(
      'widthProfiles',
      prefs.reread('widthProfiles').filter(({ id }) => id !== focused.id),
    );
    app.notify(`Deleted “${focused.name}”.`, { polite: true });
  });
  const popover = openPopover(
    button,
    buildElement(
      'div.profile-list',
      buildElement(
        'div',
        {
          role: 'listbox',
          'aria-label': 'Width profiles',
          'data-keeps-keys': '',
          onkeydown: event => stepFocus(event, options, STEPS),
        },
        options,
      ),
      buildElement(
        'div.profile-actions',
        action('Add to Profiles', false, () => addToProfilesFlow(app)),
        remove,
        action('Reset', !prefs.get('widthProfiles').length, () => resetProfiles(app)),
      ),
    ),
    { label: 'Width profiles' },
  );
}

async function resetProfiles(app: App): Promise<void> {
  const sure = await app.dialogs.confirm({
    title: 'Reset Profiles',
    message: 'Remove all saved width profiles? The built-in ones stay.',
    okLabel: 'Reset',
    danger: true,
  });
  // Anything but an explicit yes keeps the profiles.
  if (sure === true) app.prefs.set('widthProfiles', []);
}
