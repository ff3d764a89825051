/*
 * Builds a dialog that lists people, hands out addresses and withdraws access through the
 * `CloudPeople` it is given. Inviting, readdressing and withdrawing all go through `change`, which
 * awaits the host, puts the outcome or the error text into one status area, and after a success
 * loads the list again. Rows are therefore always made from what the host reports, not edited
 * locally.
 */
import type { CloudPeople, CloudPerson } from '../../shell/app/cloud-sdk';
import { buildElement } from '../../shell/ui/build-element';
import { copyText } from '../../shell/ui/copy-text';
import { confirmDialog, showDialog } from '../../shell/ui/dialogs';
import { smallButton } from '../../shell/ui/small-controls';
import './people-dialog.css';

/** Shows who has access to the host. The owner can invite people and withdraw their access. */
export async function peopleDialog(people: CloudPeople): Promise<void> {
  const list = buildElement('ul.people-list', { 'aria-label': 'People' });
  const name = buildElement('input', {
    type: 'text',
    'aria-label': 'Name',
    placeholder: 'Name',
    maxLength: 64,
  });
  const result = buildElement('div.people-result', { role: 'status' });

  const show = async () => {
    const known = await people.list();
    list.replaceChildren(...known.map(rowOf));
    list.hidden = !known.length;
  };
  /** Runs a button's action, then shows its result and the updated list. */
  const change = async (action: () => Promise<Node | string>) => {
    try {
      // `replaceChildren` takes nodes and strings alike, so an action may return an address field
      // or a plain sentence.
      result.replaceChildren(await action());
      await show();
    } catch (error) {
      result.replaceChildren((error as Error).message);
    }
  };
  const invite = () =>
    change(async () => {
      const address = await people.invite(name.value.trim());
      const given = addressFor(name.value.trim(), address);
      // Reached only after the host accepted the name, so a refused one stays in the field to be
      // corrected.
      name.value = '';
      return given;
    });
  // People without access keep their row and can still get a new address. The button to withdraw
  // is made only for those who have access.
  const rowOf = (person: CloudPerson) =>
    buildElement(
      'li',
      buildElement(
        'span',
        person.name,
        buildElement('span.muted', person.access ? 'Has access' : 'No access'),
      ),
      smallButton('New Address', () =>
        change(async () => addressFor(person.name, await people.readdress(person.uuid))),
      ),
      person.access && smallButton('Take Back...', () => withdraw(person)),
    );
  const withdraw = async (person: CloudPerson) => {
    if (await mayWithdraw(person))
      await change(async () => {
        await people.withdraw(person.uuid);
        return `${person.name} no longer has access.`;
      });
  };

  name.addEventListener('keydown', event => {
    // While an input method is composing, Enter accepts its suggestion and must not send the
    // invitation.
    if (event.key === 'Enter' && !event.isComposing) void invite();
  });
  // Loaded before the dialog opens, so it doesn't first appear with an empty list. If this fails,
  // the promise rejects and no dialog is shown.
  await show();
  await showDialog({
    title: 'People with Access',
    body: buildElement(
      'div.people',
      buildElement('p', 'Everybody whom you give an address has files of their own here.'),
      list,
      buildElement('div.people-new', name, smallButton('Give an Address', invite)),
      result,
    ),
    buttons: [{ label: 'Done' }],
    initialFocus: () => name,
  });
}

function addressFor(name: string, address: string): HTMLElement {
  const field: HTMLInputElement = buildElement('input', {
    type: 'text',
    readOnly: true,
    value: address,
    'aria-label': `Address for ${name}`,
    onfocus: () => field.select(),
  });
  const copy: HTMLButtonElement = smallButton('Copy', async () => {
    await copyText(address);
    // Reached only when copying succeeded. If `copyText` rejects, the label stays as it was.
    copy.textContent = 'Copied';
  });
  return buildElement(
    'div',
    buildElement('p', `Send this address to ${name} alone. It lets in the first browser that opens it.`),
    buildElement('div.people-new', field, copy),
  );
}

async function mayWithdraw({ name }: CloudPerson): Promise<boolean> {
  const answer = await confirmDialog({
    title: 'Take Access Back?',
    message: `${name} can no longer open or save anything here, also in pages that are open now. Their files stay.`,
    okLabel: 'Take Back',
    danger: true,
  });
  // Anything but `true` counts as a refusal, so access stays.
  return answer === true;
}
