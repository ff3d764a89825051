/*
 * Builds the start screen section that lists cloud documents. The section is returned at once, and
 * an asynchronous render then fills its list with a sign-in card, a note, file cards or an error
 * with a Retry button. Refresh and Retry run the same render, which looks up the cloud state anew
 * and replaces the whole content of the list.
 */
import { formatBytes } from '../base/format-bytes';
import type { App } from '../shell/app/app';
import { buildElement } from '../shell/ui/build-element';
import { icon } from '../shell/ui/icons';
import { iconButton } from '../shell/ui/small-controls';
import type { AppFiles } from './app-files';
import { cloudThumbnail } from './cloud-thumbnails';
import { type ListedFile, listYourFiles } from './file-locations';
import { relativeTime } from './relative-time';
import './your-files.css';

const MAX_SHOWN = 48;

/** Shows the documents in the user's cloud on the start screen. */
export function yourFilesSection(app: App, files: AppFiles): HTMLElement {
  const list = buildElement('div.file-list', { 'aria-label': 'Your files' });
  const refresh = iconButton('refresh-cw', 'Refresh Your files', () => render());
  refresh.dataset.tip = 'Refresh';

  const show = (...content: HTMLElement[]) => {
    // Assistive technology expects list items inside a list, so the role is set for file cards and
    // taken away for notes and the sign-in card.
    const isList = content.some(element => element.role === 'listitem');
    if (isList) list.role = 'list';
    else list.removeAttribute('role');
    list.replaceChildren(...content);
  };
  const render = async () => {
    refresh.hidden = !files.cloud;
    if (!files.cloud) return show(signInCard(app, files));
    show(note('Loading your files...'));
    try {
      const found = await listYourFiles(app);
      if (found.length) show(...found.slice(0, MAX_SHOWN).map(file => fileCard(app, files, file)));
      else show(note('Files you save with Save As appear here.'));
    } catch {
      // Only an explicit false is reported, because a true onLine does not prove that the network
      // can be reached.
      const offline = navigator.onLine === false ? ' (offline)' : '';
      const retry = buildElement('button.btn', { type: 'button', onclick: render }, 'Retry');
      show(note(`Your files are unavailable right now${offline}.`), retry);
    }
  };
  void render();
  return buildElement(
    'section.home-section',
    buildElement('header.home-heading', buildElement('h3', { id: 'home-files' }, 'Your files'), refresh),
    list,
  );
}

function signInCard(app: App, files: AppFiles): HTMLElement {
  const button = (label: string, onclick: () => unknown) =>
    buildElement('button.btn', { type: 'button', onclick }, label);
  // Without an onSignIn handler there is no sign-in button, and opening a local file remains as
  // the way in.
  return buildElement(
    'div.your-files-card',
    buildElement('p', 'Sign in to keep your files in your own Cirrane cloud and see them here.'),
    app.onSignIn && button('Sign in', () => app.onSignIn?.()),
    button('Open from this computer', () => files.service.openLocal()),
  );
}

function fileCard(app: App, files: AppFiles, file: ListedFile): HTMLElement {
  const { name, path, modified, size, format } = file;
  const picture = buildElement('span.file-picture', icon(format === 'svg' ? 'file-code' : 'file-image', 24));
  // The card shows its icon right away. The thumbnail replaces it when it arrives, and the icon
  // stays if there is no source.
  void cloudThumbnail(app, files, file).then(src => {
    if (src) picture.replaceChildren(buildElement('img', { src, alt: '' }));
  });
  // Empty parts are filtered out before joining, so a file with no size, or size 0, shows its time
  // without a dangling separator.
  const details = [relativeTime(modified), size ? formatBytes(size) : ''].filter(Boolean).join(' · ');
  // The role sits on a wrapper so that the button inside keeps its own role. The show function
  // recognizes file cards by it.
  return buildElement(
    'div',
    { role: 'listitem' },
    buildElement(
      'button.file-card',
      {
        type: 'button',
        title: app.cirrane?.placeOf?.(path) ?? path,
        onclick: () => files.service.openPath(path, { name }),
      },
      picture,
      buildElement('span.file-name', name),
      buildElement('span.file-details', details),
    ),
  );
}

const note = (text: string) => buildElement('p.home-note', text);
