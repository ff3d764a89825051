/*
 * Shows who can open a shared document and lets its owner change that. `openInviteDialog` first
 * gets a session, then opens the managing dialog for the owner or a read-only view for others.
 * Inside `InviteDialog`, the buttons and the rows of `AccessList` pass their actions to `attempt`,
 * which writes the resulting sentence or error into the status line and then loads the people and
 * the link count again. `Stop Sharing...` only ends the dialog with the value `stop`; the stopping
 * itself follows outside the class.
 */
import { pluralCount } from '../../base/plural-count';
import type { Editor } from '../../core/editor/editor';
import { type InviteRole, roleSentence } from '../../engines/sharing/roles';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { smallButton } from '../../shell/ui/small-controls';
import type { CollabSession } from '../session/collab-session';
import { copyLink, linkField } from './copy-field';
import { AccessList, listMembers } from './people-with-access';
import { ROLE_CHOICE_LABELS, roleSelect } from './role-select';
import { confirmAndShare, stopSharing } from './share-document';
import './sharing.css';

const COPY_BY_HAND = 'Copy the link from the box.';

/** Opens the dialog that manages access to a document. Shares the document first, if it isn't shared yet. */
export async function openInviteDialog(app: App, editor = app.editor): Promise<void> {
  // An existing session is returned without a question, so this asks only for a document that
  // isn't shared yet. A missing editor, a refusal or a failed attempt ends the function here;
  // `confirmAndShare` has then already shown any error.
  const session = editor && (await confirmAndShare(app, editor));
  if (!session) return;
  if (session.role !== 'owner') await openSharingInfo(app, editor, session);
  else if ((await new InviteDialog(app, editor).open()) === 'stop') await stopSharing(app, editor);
}

const COPY_INVITATION = 'Copy Invitation Link';

/**
 * The owner's dialog. The elements that actions change while it is open are fields, so that
 * `attempt`, `load` and the link methods can update them in place; the inputs stay local to
 * `open`.
 */
class InviteDialog {
  private readonly app: App;
  private readonly editor: Editor;
  private readonly status = buildElement('p.share-status', { role: 'status' });
  private readonly link = linkField(
    'Invitation link',
    '',
    `Choose who the link is for, then ${COPY_INVITATION}`,
  );
  private readonly people = buildElement('ul.share-list', { 'aria-label': 'People with access' });
  /**
   * Has no label until `load` knows the number of links and sets both the text and whether the
   * button is hidden.
   */
  private readonly withdraw = smallButton('', () => this.attempt(() => this.withdrawLinks()));
  private readonly access: AccessList;

  constructor(app: App, editor: Editor) {
    this.app = app;
    this.editor = editor;
    this.access = new AccessList(app, editor, action => this.attempt(action));
  }

  open(): Promise<unknown> {
    const name: HTMLInputElement = buildElement('input', {
      type: 'text',
      placeholder: 'Name',
      'aria-label': 'Name',
      maxLength: 64,
      // The handler uses `role`, which is declared further down. That works because it runs only
      // on a key press, after `open` has created both.
      onkeydown: event => {
        // While an input method is composing text, Enter accepts its suggestion and must not send
        // a half-written name.
        if (event.key !== 'Enter' || event.isComposing) return;
        // The key is used up here, so that handlers further up don't act on the same Enter.
        event.preventDefault();
        event.stopPropagation();
        void this.invite(name, role.value as InviteRole);
      },
    });
    const role = roleSelect('Role for this person', 'editor');
    const invite = smallButton('Invite', () => this.invite(name, role.value as InviteRole));
    invite.classList.add('primary');
    const linkRole = roleSelect('People with the link', 'editor');
    const copyInvitation = smallButton(COPY_INVITATION, () =>
      this.attempt(() => this.copyLink(linkRole.value as InviteRole)),
    );
    copyInvitation.prepend(icon('link', 14));
    const copyLink = smallButton('Copy Document Link', () => this.attempt(() => this.copyLink()));
    // Not awaited, so the dialog opens at once and the people appear when the answer arrives.
    // `load` catches its own errors, so no rejection is lost.
    void this.load();
    return this.app.dialogs.open({
      title: `Share "${this.editor.name}"`,
      className: 'collab-dialog',
      body: buildElement(
        'div.share',
        section('Invite by name', buildElement('div.share-row', name, role, invite)),
        section(
          'Invite with a link',
          buildElement('div.share-row', linkRole, copyInvitation, copyLink),
          this.link,
          this.withdraw,
        ),
        section('People with access', this.people),
        this.status,
      ),
      buttons: [
        { label: 'Stop Sharing...', value: 'stop', left: true },
        { label: 'Done', primary: true },
      ],
      initialFocus: () => name,
    });
  }

  private invite(field: HTMLInputElement, role: InviteRole): Promise<void> {
    const username = field.value.trim().replace(/^@/, '');
    if (!username) {
      this.status.textContent = 'Enter the name of the person to invite.';
      field.focus();
      return Promise.resolve();
    }
    return this.attempt(async () => {
      const request = { op: 'invite-user', username, role } as const;
      const { member, known } = await this.app.collab!.manage(this.editor, request);
      // Cleared only after the request has succeeded. If `manage` rejects, the name stays in the
      // field to be corrected.
      field.value = '';
      // There are three outcomes: the person already has access, the name is known but the person
      // still needs the document link, or the name isn't known yet.
      if (member) return `${username} now has access: ${ROLE_CHOICE_LABELS[role]}.`;
      return known
        ? `Invited ${username}. Send them the document link.`
        : `Nobody here is called ${username} yet. They can open the document once they have an address of their own ` +
            '(File > People with Access); an invitation link lets in anybody at once.';
    });
  }

  /** Copies the document link, or an invitation link for `role`. */
  private async copyLink(role?: InviteRole): Promise<string> {
    // Without `role` this asks for the plain document link. The field must be filled before the
    // copy, which reads the field's value and selects it if the browser refuses.
    this.link.value = (await this.app.collab!.link(this.editor, { role })) ?? '';
    // The bare name is the imported function, not this method, which is reached only through
    // `this`.
    if (!(await copyLink(this.link))) return COPY_BY_HAND;
    return role
      ? `Link copied. Anyone who opens it ${ROLE_CHOICE_LABELS[role].toLowerCase()}. It works for 30 days.`
      : 'Document link copied. It opens the document for people who already have access.';
  }

  private async withdrawLinks(): Promise<string> {
    await this.app.collab!.manage(this.editor, { op: 'revoke-invites' });
    // The link in the field may be one of those just withdrawn, so it must not stay there to be
    // copied.
    this.link.value = '';
    return 'Invitation links withdrawn. Guests who came by them no longer have access.';
  }

  /**
   * Runs an action and shows its sentence, or the message of its error, in the status line. The
   * reload follows in both cases: after a failed change of role, for example, the rows are built
   * again from the members' answer, so the list doesn't keep a choice that wasn't applied.
   */
  private async attempt(action: () => Promise<string>): Promise<void> {
    try {
      this.status.textContent = await action();
    } catch (error) {
      this.status.textContent = (error as Error).message;
    }
    await this.load();
  }

  private async load(): Promise<void> {
    try {
      // An answer without content leaves the rows as they are. An error replaces them with its
      // message but doesn't touch the status line, which still tells how the last action went.
      const answer = await this.app.collab!.members(this.editor, { fresh: true });
      if (!answer) return;
      this.people.replaceChildren(...this.access.people(answer));
      // A missing `invites` counts as 0, which hides the button below.
      const count = answer.invites?.length ?? 0;
      this.withdraw.textContent = `Withdraw ${pluralCount(count, 'Link')}`;
      this.withdraw.hidden = !count;
    } catch (error) {
      this.people.replaceChildren(buildElement('li', (error as Error).message));
    }
  }
}

const section = (title: string, ...content: HTMLElement[]) =>
  buildElement('section', buildElement('h3', title), content);

/** Shows people other than the owner who has access to a document. */
async function openSharingInfo(app: App, editor: Editor, session: CollabSession): Promise<void> {
  const collab = app.collab!;
  const link = linkField('Document link', collab.addressOf(session.room));
  const people = buildElement(
    'ul.share-list',
    { 'aria-label': 'People with access' },
    buildElement('li', 'Loading...'),
  );
  // The dialog opens without waiting for this. If the members can't be fetched, the message of the
  // error takes the place of the loading row.
  void collab.members(editor).then(
    answer => answer && people.replaceChildren(...listMembers(answer)),
    (error: Error) => people.replaceChildren(buildElement('li', error.message)),
  );
  // `||` also replaces an empty name, which `??` would let through.
  const owner = session.owner?.username || 'its owner';
  const may = `${roleSentence(session.role)}. Only the owner can invite people or change access.`;
  const answer = await app.dialogs.open({
    title: `"${editor.name}"`,
    className: 'collab-dialog',
    body: buildElement(
      'div.share',
      buildElement('p', `Shared by ${owner}: ${may}`),
      section(
        'Document link',
        link,
        buildElement('p.panel-note', 'It opens the document for people who already have access.'),
      ),
      section('People with access', people),
    ),
    buttons: [
      { label: 'Copy Link', value: 'copy' },
      { label: 'Done', primary: true },
    ],
  });
  if (answer === 'copy' && (await copyLink(link))) app.notify('Link copied.');
}
