/*
 * Builds the menus behind the avatar buttons: one with the actions for a single participant, and
 * one that lists further people to follow. Both are made of plain entries and open below the
 * button that was pressed. Moving the view is always followed by viewChanged, which announces it
 * to the rest of the editor.
 */
import { boundsOfList } from '../../core/bounds/node-bounds';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import type { MenuItem } from '../../shell/commands/menu-types';
import { popupMenu } from '../../shell/commands/popup-menu';
import type { ParticipantInfo } from '../session/participants';
import { memberRoleLabel } from './access-labels';

const MENU_WIDTH = 220;

/**
 * An entry without an action is disabled by default and so serves as a heading, like the name and
 * role at the top of the menu.
 */
const entry = (label: string, run?: () => unknown, enabled = !!run): MenuItem => ({
  type: 'cmd',
  label,
  enabled,
  checked: null,
  run,
});

function showBelow(app: App, anchor: HTMLElement, label: string, items: MenuItem[]): void {
  const { right, bottom } = anchor.getBoundingClientRect();
  // Aligns the menu's right edge with the button's, but keeps it 8 pixels inside the window. A
  // button ending at 1000 puts it at 780, one ending at 150 at 8.
  popupMenu(app, items, { x: Math.max(8, right - MENU_WIDTH), y: bottom + 4, anchor, label });
}

function followEntry(app: App, editor: Editor, { username, session }: ParticipantInfo): MenuItem {
  const isFollowed = app.collab!.followed(editor) === session;
  return entry(isFollowed ? `Stop Following ${username}` : `Follow ${username}`, () =>
    app.collab!.follow(editor, isFollowed ? null : session),
  );
}

/** Opens the menu of actions for another participant. */
export function openParticipantMenu(
  app: App,
  editor: Editor,
  participant: ParticipantInfo,
  anchor: HTMLElement,
): void {
  const { username, session } = participant;
  const { view, doc } = editor;
  // The participant's state may have changed since the button was made.
  const now = () =>
    app
      .collab!.sessionOf(editor)
      ?.participants()
      .find(each => each.session === session);
  // If the participant has left in the meantime, the state from when the button was made still
  // serves.
  const state = now()?.state ?? participant.state;
  const selected = (state.selection ?? []).flatMap(id => doc.get(id) ?? []);
  const goToView = () => {
    // Looks the view up again at the click, as it may have moved while the menu was open, and
    // falls back to the one known at opening.
    view.fit(now()?.state.view ?? state.view, 0);
    editor.viewChanged();
  };
  const showSelection = () => {
    // Uses the objects found when the menu opened. If they yield no bounds, the view stays where
    // it is. Centering leaves the zoom alone, unlike going to the participant's view.
    const bounds = boundsOfList(doc, selected, false)();
    if (!bounds) return;
    view.centerOn(bounds.x + bounds.w / 2, bounds.y + bounds.h / 2);
    editor.viewChanged();
  };
  showBelow(app, anchor, username, [
    entry(`${username} · ${memberRoleLabel(participant)}`),
    { type: 'sep' },
    followEntry(app, editor, participant),
    entry(`Go to ${username}'s View`, goToView, !!state.view),
    ...(selected.length ? [entry(`Show ${username}'s Selection`, showSelection)] : []),
  ]);
}

export function openMorePeopleMenu(
  app: App,
  editor: Editor,
  participants: readonly ParticipantInfo[],
  anchor: HTMLElement,
): void {
  // Choosing a person here toggles following, and the entry's text tells which way.
  const items = participants.map(each => followEntry(app, editor, each));
  showBelow(app, anchor, 'More people', items);
}
