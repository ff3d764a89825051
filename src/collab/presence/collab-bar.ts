/*
 * Builds the part of the top bar that shows the connection status, the user's role, the other
 * participants and a Share button. Events of the app and of the collaboration service request a
 * render, which rebuilds the whole bar from the active editor's session, but only if a serialized
 * summary of the state differs from the last one. When the bar is to display another value, that
 * value has to join the summary, or its changes won't show by themselves.
 */
import { pluralCount } from '../../base/plural-count';
import type { Editor } from '../../core/editor/editor';
import { canEditRole } from '../../engines/sharing/roles';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { icon } from '../../shell/ui/icons';
import { oncePerFrame } from '../../shell/ui/once-per-frame';
import { avatarInitial } from '../avatars';
import type { CollabService } from '../collab-service';
import type { CollabSession } from '../session/collab-session';
import type { ParticipantInfo } from '../session/participants';
import { memberRoleLabel, shareStatusLabel } from './access-labels';
import { openMorePeopleMenu, openParticipantMenu } from './participant-menu';
import './collab-bar.css';

declare module '../../shell/app/app' {
  interface AppExtras {
    /** Shows the other participants of the active document and the connection status. */
    collabBar?: HTMLElement;
    renderCollabBar?(): void;
  }
}

/** Any further participants are behind one button. */
const COLLAB_BAR_MAX_AVATARS = 4;

export interface StatusChip {
  icon: string;
  text: string;
  tone?: 'ok' | 'warn';
  /** The tooltip, if there is more to say. */
  tip?: string;
}

/** Shown when the room's participant limit is reached. */
const CROWDED: StatusChip = {
  icon: 'cloud',
  text: 'Connected',
  tip:
    'This document has reached its participant limit. Your changes are kept and those of others arrive every few seconds, ' +
    'but you don’t see each other until somebody leaves.',
};

/**
 * Maps the session's state to a chip, or to null if the document isn't shared. A status without
 * its own case counts as connected. There, pending changes take precedence over a full room: with
 * one change pending in a crowded room, the chip says Saving, and the notice about the limit
 * appears once the list is empty.
 */
export function collabStatusChip(session: CollabSession | null): StatusChip | null {
  if (!session) return null;
  const hasPending = session.pending.length > 0;
  switch (session.status) {
    case 'offline':
      return {
        icon: 'cloud-off',
        text: hasPending ? 'Offline: changes kept on this device' : 'Offline',
        tone: 'warn',
      };
    case 'connecting':
      return { icon: 'loader', text: 'Connecting' };
    case 'ended':
      return { icon: 'cloud-off', text: 'Not shared', tone: 'warn' };
    default:
      if (hasPending) return { icon: 'cloud', text: 'Saving' };
      return session.presence?.isCrowdedOut ? CROWDED : { icon: 'cloud', text: 'Live', tone: 'ok' };
  }
}

/** Adds the collaboration bar to the top bar and keeps it up to date. */
export function installCollabBar(app: App): void {
  const collab = app.collab!;
  const bar = buildElement('div.collab-bar', { role: 'group', 'aria-label': 'Collaboration' });
  // The summary of the last render. A serialized array is never an empty string, so the first
  // render always goes through.
  let shown = '';
  const render = (): void => {
    const { editor } = app;
    const session = collab.sessionOf(editor);
    // Pointer moves of others are frequent and change nothing here.
    const state = [!!editor, session && stateOf(session), editor && collab.followed(editor)];
    if (JSON.stringify(state) === shown) return;
    shown = JSON.stringify(state);
    bar.replaceChildren(
      ...(session?.isOutdated ? [reloadButton(collab)] : []),
      ...(session ? [statusChip(session), ...roleBadge(session)] : []),
      ...(session ? people(app, editor!, session) : []),
      ...(editor && offersSharing(app) ? [shareButton(app, !!session)] : []),
    );
    // Without an editor there is neither a session nor a Share button, and the empty group would
    // otherwise remain in the top bar.
    bar.hidden = !bar.childElementCount;
  };
  // Combines several events within a frame into one render, while app.renderCollabBar renders at
  // once.
  const refresh = oncePerFrame(render);
  app.collabBar = bar;
  app.renderCollabBar = render;
  app.topbar.querySelector('.topbar-right')!.prepend(bar);
  app.on('active-editor', refresh);
  app.on('user', refresh);
  // Events of documents other than the active one are ignored. When the user switches to one of
  // them, active-editor brings the bar up to date.
  for (const event of ['change', 'presence', 'role', 'pending'] as const)
    collab.on(event, editor => editor === app.editor && refresh());
  render();
}

/**
 * Collects what the bar shows about a session, for comparison as JSON. Each participant is reduced
 * to id, name, role and review flag, so a new cursor, selection or view causes no rebuild.
 */
const stateOf = (session: CollabSession) => [
  session.sessionId,
  session.isOutdated,
  collabStatusChip(session),
  shareStatusLabel(session),
  session.participants().map(({ session: id, username, role, review }) => [id, username, role, review]),
];

function statusChip(session: CollabSession): HTMLElement {
  // The chip can't be null, since there is a session. The tip falls back to the text, and the
  // label then says it just once, as in "Shared document: Live". A crowded room gives "Shared
  // document: Connected." followed by the explanation.
  const { icon: iconName, text, tone, tip = text } = collabStatusChip(session)!;
  return buildElement(
    'span.collab-status',
    {
      role: 'status',
      'data-tip': tip,
      'aria-label': `Shared document: ${tip === text ? text : `${text}. ${tip}`}`,
      'data-tone': tone,
    },
    icon(iconName, 14),
    buildElement('span', text),
  );
}

/** Reloads the page after an update of the host, which rejects older versions. */
function reloadButton(collab: CollabService): HTMLElement {
  return buildElement(
    'button.btn.small.primary',
    {
      type: 'button',
      'data-tip': 'Tessary was updated. Reload the page to go on with the others; your changes are kept.',
      onclick: () => void collab.reloadPage(),
    },
    icon('rotate-cw', 14),
    'Reload',
  );
}

function roleBadge(session: CollabSession): HTMLElement[] {
  // Those who can edit get no badge, and the empty array adds nothing when the caller spreads it.
  if (canEditRole(session.role)) return [];
  const iconName = session.role === 'viewer' ? 'eye' : 'message-square';
  const tip = { 'data-tip': 'Your access to this document' };
  return [buildElement('span.collab-role', tip, icon(iconName, 14), shareStatusLabel(session))];
}

/**
 * Returns a list of avatars, or nothing if nobody else is here. With 6 participants, the first 4
 * get their own buttons and the last one reads "+2". With 4 or fewer, that button is left out.
 */
function people(app: App, editor: Editor, session: CollabSession): HTMLElement[] {
  const participants = session.participants();
  if (!participants.length) return [];
  const others = participants.slice(COLLAB_BAR_MAX_AVATARS);
  const label = `${pluralCount(participants.length, 'other person', 'other people')} here`;
  // The type is spelled out because the initializer refers to the constant itself. That reference
  // is fine at run time, as the handler runs only on a click, long after the assignment.
  const more: HTMLButtonElement = buildElement(
    'button.collab-person',
    {
      type: 'button',
      'aria-label': `${others.length} more people`,
      'aria-haspopup': 'menu',
      onclick: () => openMorePeopleMenu(app, editor, others, more),
    },
    `+${others.length}`,
  );
  const shown = participants.slice(0, COLLAB_BAR_MAX_AVATARS).map(each => avatarButton(app, editor, each));
  const buttons = others.length ? [...shown, more] : shown;
  return [
    buildElement(
      'ul.collab-people',
      { 'aria-label': label },
      buttons.map(button => buildElement('li', button)),
    ),
  ];
}

function avatarButton(app: App, editor: Editor, participant: ParticipantInfo): HTMLElement {
  const { username, color, session } = participant;
  // Read once, when the button is built. The followed participant is part of the render summary,
  // so a change leads to new buttons.
  const isFollowed = app.collab!.followed(editor) === session;
  const role = memberRoleLabel(participant);
  const button: HTMLButtonElement = buildElement(
    'button.collab-person',
    {
      type: 'button',
      'aria-label': `${username}, ${role}${isFollowed ? ', following' : ''}`,
      'aria-haspopup': 'menu',
      'data-tip': `${username} · ${role}`,
      style: { backgroundColor: color },
      onclick: () => openParticipantMenu(app, editor, participant, button),
    },
    avatarInitial(username),
  );
  button.classList.toggle('following', isFollowed);
  return button;
}

/**
 * Without a cirrane this is false, and so it is for an offline one that has rooms. Sharing is then
 * offered as usual.
 */
const isOffline = ({ cirrane }: App) => !!cirrane?.offline && !cirrane.rooms;

/** A purely local store can't share. On Android the button is shown nonetheless, since people expect it. */
const offersSharing = (app: App) =>
  !!app.commands.get('file.invite') && (!isOffline(app) || 'FabrioHost' in globalThis);

function shareButton(app: App, isShared: boolean): HTMLElement {
  // Only the tooltip depends on whether the document is shared. Both cases run the same command.
  const tip = isShared ? 'Manage access' : 'Invite to Edit';
  return buildElement(
    'button.btn.small.collab-share',
    {
      type: 'button',
      'data-tip': isOffline(app) ? 'Недоступно офлайн' : tip,
      disabled: isOffline(app),
      onclick: () => app.commands.run('file.invite'),
    },
    icon('user-plus', 14),
    'Share',
  );
}
