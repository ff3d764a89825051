/*
 * Drives the profile dialog in a real browser, from choosing files to removing profiles. Each test
 * gets an app with an in-memory profile store and an open dialog, and starts once the built-in
 * sRGB row is selected. File choosing and downloads are intercepted, while clicks and keys go
 * through the page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { catchDownloads } from '../../../test/fixtures/downloads';
import { openApp, pressInDialog, topDialog } from '../../../test/fixtures/open-app';
import { writeRgbProfile } from '../../engines/color/icc/built-in-profiles';
import { RGB_SPACES } from '../../engines/color/icc/color-spaces';
import { registerProfile } from '../../engines/color/profiles/profile-registry';
import { makeMemoryBackend } from '../../files/store/storage-backend';
import type { App } from '../../shell/app/app';
import { profileSelect } from './profile-controls';
import { profileManagerDialog } from './profile-manager';
import { ProfileStore } from './profile-store';

const { primaries, white } = RGB_SPACES.p3;
/**
 * Gamma 2 with the P3 primaries gives a small valid profile without lookup tables, which is why
 * the details must say `Matrix and curves`.
 */
const profile = (name: string) => writeRgbProfile(name, primaries, white, { kind: 'gamma', gamma: 2 });

let app: App;
beforeEach(async () => {
  app = await openApp(each => {
    each.iccProfiles = new ProfileStore(each, makeMemoryBackend());
  });
  // Not awaited, because the promise settles only when the dialog closes.
  void profileManagerDialog(app);
  await vi.waitFor(() => expect(selected()).toContain('sRGB'));
});
afterEach(async () => {
  vi.restoreAllMocks();
  // Registered profiles outlive the app object, so they are removed through the store before the
  // next test.
  for (const { id } of app.iccProfiles!.list()) await app.iccProfiles!.remove(id);
  app.destroy();
});

/**
 * The text of a row joins name and detail without a space, hence `My/Screen:1RGB · Yours` below.
 */
const selected = () => topDialog()?.querySelector('[role="option"][aria-selected="true"]')?.textContent;
const press = (label: string) =>
  [...topDialog()!.querySelectorAll('button')].find(each => each.textContent === label)!.click();
const details = () => topDialog()!.querySelector('dl')!.textContent;

/** Makes the next file dialog return these files. */
function choose(...files: File[]): void {
  // Must run before the button is pressed, since it replaces just the next click on an input. A
  // `function` is needed so that `this` is that input. `DataTransfer` serves to build a
  // `FileList`, which has no constructor.
  vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementationOnce(function (this: HTMLInputElement) {
    const transfer = new DataTransfer();
    for (const file of files) transfer.items.add(file);
    this.files = transfer.files;
    this.dispatchEvent(new Event('change'));
  });
}

test('profiles are loaded, looked at, saved and removed', async () => {
  choose(new File(['no profile'], 'a.icc'), new File([profile('My/Screen:1')], 'b.icc'));
  press('Load…');
  await vi.waitFor(() => expect(selected()).toBe('My/Screen:1RGB · Yours'));
  expect(document.body.textContent).toContain('“a.icc”: This file is too small to be a color profile.');
  expect(details()).toContain('ConversionMatrix and curves');
  const files = catchDownloads();
  press('Save as File…');
  await vi.waitFor(() => expect([...files.keys()]).toEqual(['My Screen 1.icc']));
  // The loaded profile is last, so two steps up and one down end on the row before it, a built-in
  // one.
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowDown}');
  expect(selected()).toContain('Basic CMYK');
  expect(details()).toContain('Press model (ink, paper and dot gain)');
  // The first Delete hits a built-in profile and does nothing. The second removes the loaded one,
  // and the selection returns to the top.
  await userEvent.keyboard('{Delete}{ArrowDown}{Delete}');
  await vi.waitFor(() => expect(selected()).toContain('sRGB'));
  expect(app.iccProfiles!.list()).toEqual([]);
});

test('a profile that came with a document can be kept', async () => {
  const { el, refill } = profileSelect('RGB', 'icc:gone');
  expect(el.selectedOptions[0].text).toBe('Missing profile');
  const { id } = registerProfile(profile('Theirs'), { source: 'embedded' });
  // The menu stands outside the dialog and doesn't follow the registry, so it has to be refilled
  // to find the new profile.
  refill(id);
  expect((el.selectedOptions[0].parentElement as HTMLOptGroupElement).label).toBe('From a document');
  // The open dialog has already listed the registered profile, with no reload, as its last row.
  const item = [...topDialog()!.querySelectorAll<HTMLElement>('[role="option"]')].at(-1)!;
  item.click();
  press('Keep');
  await vi.waitFor(() => expect(selected()).toBe('TheirsRGB · Yours'));
  await pressInDialog('Done');
  await vi.waitFor(() => expect(topDialog()).toBeUndefined());
});
