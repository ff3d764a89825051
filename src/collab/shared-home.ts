/*
 * Adds a section with the recent shared documents to the start screen, by wrapping the app's
 * `renderHome`. The section is returned at once with a loading note, and its rows come in when the
 * list of entries resolves. Each row can open its document or drop its entry. A dropped row calls
 * back, so that the note returns once the list is empty.
 */
import { wrap } from '../base/plug';
import { ROLE_LABELS } from '../engines/sharing/roles';
import { relativeTime } from '../files/relative-time';
import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import { icon } from '../shell/ui/icons';
import { iconButton } from '../shell/ui/small-controls';
import type { SharedDocEntry } from './recent-rooms';
import './shared-home.css';

const MAX_SHOWN = 24;

/** Lists shared documents on the start screen. */
export function installSharedHome(app: App): void {
  const addTo = (host: HTMLElement): void => {
    if (app.collab?.identity && app.cirrane?.rooms)
      host.querySelector('.home-main')?.append(sharedHomeSection(app));
  };
  wrap(app, 'renderHome', renderHome => async host => {
    const rendered = renderHome?.(host);
    // Runs before `rendered` settles, so the section doesn't wait for the rest of the start
    // screen. It needs `.home-main` to be in `host` by then; without it, nothing is added.
    addTo(host);
    await rendered;
  });
  // The start screen may already be open.
  if (app.home?.hidden === false) addTo(app.home);
}

function sharedHomeSection(app: App): HTMLElement {
  const list = buildElement('ul.shared-list', { 'aria-label': 'Shared documents' });
  const note = buildElement('p.panel-note', 'Loading shared documents...');
  const showCount = (): void => {
    note.textContent = 'Documents you share, or open from a share link, appear here.';
    note.hidden = list.childElementCount > 0;
  };
  void app.collab!.recent.list().then(entries => {
    list.replaceChildren(...entries.slice(0, MAX_SHOWN).map(entry => entryRow(app, entry, showCount)));
    showCount();
  });
  return buildElement(
    'section.home-section',
    buildElement('header.home-heading', buildElement('h3', 'Shared')),
    note,
    list,
  );
}

function entryRow(app: App, entry: SharedDocEntry, changed: () => void): HTMLElement {
  const { room, name, owner, role, opened } = entry;
  // The owner sees `Shared by you`; others see the label of their role and the owner's name.
  // `filter(Boolean)` then drops empty parts, so that no separator is left without text beside it.
  const access = role === 'owner' ? ['Shared by you'] : [ROLE_LABELS[role] ?? 'Shared', owner];
  const facts = [...access, relativeTime(opened)].filter(Boolean).join(' · ');
  const open = async () => {
    try {
      await app.collab!.open({ room });
    } catch (error) {
      await app.dialogs.alert({ title: 'Shared Document', message: (error as Error).message });
    }
  };
  const forget = () => {
    void app.collab!.recent.forget(room);
    // The row must be gone before `changed` runs, because that counts the children of the list:
    // removing the only row leaves 0, and the note shows.
    row.remove();
    changed();
  };
  const remove = iconButton('x', `Remove ${name || 'shared document'} from this list`, forget, { size: 14 });
  remove.dataset.tip = 'Remove from list';
  const row = buildElement(
    'li',
    buildElement(
      'button.shared-open',
      { type: 'button', onclick: open },
      icon('users', 24),
      buildElement(
        'span.shared-text',
        buildElement('span.shared-name', name || 'Shared document'),
        buildElement('span.panel-note', facts),
      ),
    ),
    remove,
  );
  return row;
}
