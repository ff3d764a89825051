/*
 * Builds the rows for the people who can open a document: a plain list for those who may only
 * look, and `AccessList` with controls for the owner. `AccessList` neither reports results nor
 * refreshes itself. Its controls hand an action to the `change` callback from its creator, which
 * is to run it and show the sentence it returns. Rows are built from the answer passed in, and no
 * members are kept between calls.
 */
import type { Editor } from '../../core/editor/editor';
import type { MemberSummary, MembersAnswer, NamedInvite } from '../../engines/sharing/api';
import { type InviteRole, isInviteRole, ROLE_LABELS } from '../../engines/sharing/roles';
import type { App } from '../../shell/app/app';
import { buildElement, type ElementChild } from '../../shell/ui/build-element';
import { smallButton } from '../../shell/ui/small-controls';
import { personAvatar } from './person-avatar';
import { ROLE_CHOICE_LABELS, roleSelect } from './role-select';

/**
 * Puts the owner first, then sorts by name. If only `b` is the owner, the difference is 1 - 0 = 1
 * and `b` goes first; for two others it is 0, so `||` goes on to the names.
 */
const byRank = (a: MemberSummary, b: MemberSummary): number =>
  Number(b.role === 'owner') - Number(a.role === 'owner') || a.username.localeCompare(b.username);

const kindOf = ({ guest, review }: MemberSummary): string =>
  (review ? ' · reviewer' : '') + (guest ? ' · guest' : '');

function personRow(
  name: string,
  id: string | undefined,
  note: string,
  ...controls: ElementChild[]
): HTMLElement {
  return buildElement(
    'li.share-person',
    personAvatar(name, id),
    buildElement('span.share-name', name, buildElement('span.panel-note', note)),
    controls,
  );
}

/** Returns a read-only list of the people with access. */
export function listMembers({ members }: MembersAnswer): HTMLElement[] {
  // `toSorted` returns a new array, so the caller's answer keeps its order.
  return members
    .toSorted(byRank)
    .map(member =>
      personRow(member.username, member.uuid, `${kindOf(member)} · ${ROLE_LABELS[member.role]}`),
    );
}

/** Runs a change of access and reports the result. */
type Change = (action: () => Promise<string>) => Promise<void>;

/** Lists the people who have access or are invited, with the owner's actions for each. */
export class AccessList {
  private readonly app: App;
  private readonly editor: Editor;
  private readonly change: Change;

  constructor(app: App, editor: Editor, change: Change) {
    this.app = app;
    this.editor = editor;
    this.change = change;
  }

  people({ members, named = [] }: MembersAnswer): HTMLElement[] {
    // Somebody who is a member and also has an invitation by name is shown once, as a member. Case
    // is ignored: the member `Ben` hides an invitation for `ben`.
    const known = new Set(members.map(({ username }) => username.toLowerCase()));
    const pending = named.filter(({ username }) => !known.has(username.toLowerCase()));
    return [
      ...members.toSorted(byRank).map(member => this.memberRow(member)),
      ...pending.map(invite => this.pendingRow(invite)),
    ];
  }

  private memberRow(member: MemberSummary): HTMLElement {
    const { username, uuid, role } = member;
    const isSelf = uuid === this.app.collab?.sessionOf(this.editor)?.user.uuid;
    // A role that can't be given by invitation gets a fixed label instead of a list, so it can't
    // be changed here. The check also narrows `role` to the type that `roleSelect` takes below.
    if (!isInviteRole(role)) return personRow(username, uuid, isSelf ? ' (you)' : '', 'Owner');
    const change = (chosen: InviteRole | 'removed') =>
      this.change(async () => {
        // Removal uses the same request as a change of role, with `removed` as the role. If it
        // rejects, the sentence below is never returned and the error goes to `change`.
        await this.manage({ op: 'role', uuid, role: chosen });
        return chosen === 'removed'
          ? `${username} no longer has access.`
          : `${username} now: ${ROLE_CHOICE_LABELS[chosen]}.`;
      });
    const choice = roleSelect(`Access for ${username}`, role, change, { remove: true });
    return personRow(username, uuid, kindOf(member), choice);
  }

  private pendingRow({ username, role }: NamedInvite): HTMLElement {
    const withdraw = () =>
      this.change(async () => {
        await this.manage({ op: 'uninvite-user', username });
        return `Invitation for ${username} withdrawn.`;
      });
    const note = ` · invited, ${ROLE_CHOICE_LABELS[role].toLowerCase()}`;
    // An invitation has no id to pass, so `personAvatar` falls back to the name for the color.
    return personRow(username, undefined, note, smallButton('Withdraw', withdraw));
  }

  /**
   * Takes the request's type from `manage` itself, so the requests above are checked against
   * whatever that accepts.
   */
  private manage(request: Parameters<NonNullable<App['collab']>['manage']>[1]): Promise<unknown> {
    return this.app.collab!.manage(this.editor, request);
  }
}
