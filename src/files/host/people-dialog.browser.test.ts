/*
 * Drives the people dialog in a browser against an in-memory host that shares its array of people
 * with the test. One run goes through an invitation, a refused duplicate, a cancelled and a
 * confirmed withdrawal, a new address and closing, so each step builds on the state left by the
 * one before.
 */
import { expect, it } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { CloudPeople, CloudPerson } from '../../shell/app/cloud-sdk';
import { peopleDialog } from './people-dialog';

/** A host on which a name can be given once. */
function hostOf(known: CloudPerson[]): CloudPeople {
  return {
    list: async () => known,
    async invite(name) {
      if (known.some(person => person.name === name))
        throw new Error(`There is already somebody called ${name}.`);
      // The uuid equals the name, so the later address for Bob is known to end in `again-Bob`.
      known.push({ uuid: name, name, access: true });
      return `http://host/#key=${name}`;
    },
    readdress: async uuid => `http://host/#key=again-${uuid}`,
    async withdraw(uuid) {
      known.find(person => person.uuid === uuid)!.access = false;
    },
  };
}

it('gives addresses to others, each under a name of their own, and takes them back when that is confirmed', async () => {
  const known: CloudPerson[] = [];
  const closed = peopleDialog(hostOf(known));
  const dialog = page.getByRole('dialog', { name: 'People with Access' });
  await userEvent.type(dialog.getByRole('textbox', { name: 'Name' }), 'Bob{Enter}');
  await expect.element(dialog.getByLabelText('Address for Bob')).toHaveValue('http://host/#key=Bob');
  // The first success emptied the field. Otherwise this would type BobBob and not meet the
  // refusal.
  await userEvent.type(dialog.getByRole('textbox', { name: 'Name' }), 'Bob{Enter}');
  await expect.element(dialog.getByText('There is already somebody called Bob.')).toBeVisible();

  await dialog.getByRole('button', { name: 'Take Back...' }).click();
  await page.getByRole('button', { name: 'Cancel' }).click();
  // The host changes records in place, so the shared array shows whether cancelling left access
  // alone.
  expect(known[0].access).toBe(true);
  await dialog.getByRole('button', { name: 'Take Back...' }).click();
  await page.getByRole('button', { name: 'Take Back', exact: true }).click();
  await expect.element(dialog.getByText('No access')).toBeVisible();

  await dialog.getByRole('button', { name: 'New Address' }).click();
  await expect.element(dialog.getByLabelText('Address for Bob')).toHaveValue('http://host/#key=again-Bob');
  await dialog.getByRole('button', { name: 'Done' }).click();
  await closed;
});
