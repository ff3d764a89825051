/*
 * Builds the start screen: links on one side, then a greeting, the preset sizes and the recent
 * files. Everything is put into the host at once, and only then are the recent files loaded, so a
 * slow listing doesn't hold up the rest. Presets are converted from their own units when the
 * module loads, and a click passes the converted size to `app.newDocument`. The buttons shown
 * depend on the commands and documents that exist at the time of rendering, so the screen has to
 * be rendered again to reflect changes. Whether the presets are hidden is kept in a preference.
 */
import type { CreateOptions } from '../../core/document/document';
import { declarePreferences } from '../../core/document/preferences';
import { UNITS } from '../../core/document/units';
import { buildElement, type ElementChild } from '../ui/build-element';
import { icon } from '../ui/icons';
import { accountName } from './account';
import type { App } from './app';
import { platformLink } from './platform-link';
import { recentFilesSection } from './recent-list';
import './start-screen.css';

/**
 * Makes the key known to the type checker. The call below gives it its default value at run time,
 * and both are needed.
 */
declare module '../../core/document/preferences' {
  interface PreferenceValues {
    homeHidePresets: boolean;
  }
}
declarePreferences({ homeHidePresets: false });

/**
 * `Required` because the sizes are used for the picture as well as for the new document.
 */
interface Preset extends Required<Pick<CreateOptions, 'width' | 'height' | 'units'>> {
  name: string;
  note: string;
}

/**
 * Width and height are given in `units` and stored multiplied by the unit's factor. For A4, 210 mm
 * becomes about 595.28, while the default note keeps the original numbers: "210 x 297 mm". Letter
 * is given in points, so it passes its own note in inches (612 / 72 = 8.5).
 */
const preset = (
  name: string,
  width: number,
  height: number,
  units: string,
  note = `${width} x ${height} ${units}`,
): Preset => {
  const { factor } = UNITS[units];
  return { name, width: width * factor, height: height * factor, units, note };
};

/** The document sizes on the start screen. */
const START_SCREEN_PRESETS: readonly Preset[] = [
  preset('Letter', 612, 792, 'pt', '8.5 x 11 in'),
  preset('A4', 210, 297, 'mm'),
  preset('Postcard', 6, 4, 'in'),
  preset('Web', 1920, 1080, 'px'),
  preset('Mobile', 390, 844, 'px'),
  preset('Square', 1080, 1080, 'px'),
  preset('Icon', 512, 512, 'px'),
  preset('Poster', 18, 24, 'in'),
];

/** The length of a page's longer side and the minimum length of both, in pixels. */
const PAGE_SIZE = 64;
/**
 * Takes effect only for pages more than about eight times as long as wide, which would otherwise
 * shrink to a thin line.
 */
const PAGE_MIN = 8;

/** Renders the start screen. Resolves once the recent files are listed. */
export async function renderStartScreen(app: App, host: HTMLElement): Promise<void> {
  // Created before loading, so that its element has its place in the page from the start.
  const recent = recentFilesSection(app);
  const name = accountName(app);
  // Replaces an earlier rendering, so this can be called again with the same host.
  host.replaceChildren(
    navigation(app, host),
    buildElement(
      'div.home-main',
      buildElement('h2.home-title', name ? `Welcome back, ${name}` : 'Welcome to Tessary'),
      buildElement('p.home-lead', 'Draw logos, icons, illustrations and layouts with precise vector tools.'),
      presetSection(app),
      recent.el,
    ),
    buildElement('footer.home-footer', platformLink()),
  );
  await recent.load();
}

function navigation(app: App, host: HTMLElement): HTMLElement {
  const { commands } = app;
  // Look up the document on each click, since the start screen outlives documents.
  const last = () => app.editors.find(editor => editor === app.lastEditor) ?? app.editors[0];
  // Returns a click handler, so nothing runs while the buttons are built.
  const run = (id: string) => () => commands.run(id);
  // Looks for the section on the click, since the sections aren't in the host yet when the
  // navigation is built. Does nothing if there is none.
  const scrollTo = (id: string) => () =>
    host.querySelector(`#${id}`)?.scrollIntoView({ behavior: 'smooth', block: 'start' });
  // Entries whose condition fails are left out, for example Open while `file.open` isn't
  // registered.
  return buildElement(
    'nav.home-nav',
    { 'aria-label': 'Home' },
    navButton('New file', run('file.new'), 'plus', 'btn primary'),
    commands.get('file.open') && navButton('Open', run('file.open'), 'folder-open', 'btn'),
    last() && navButton('Back to document', () => app.activate(last()), 'chevron-left', 'btn'),
    buildElement(
      'div.home-links',
      navButton('Home', () => host.scrollTo({ top: 0, behavior: 'smooth' }), 'home'),
      navButton('Recent', scrollTo('home-recent'), 'clock'),
      navButton('Your files', scrollTo('home-files'), 'files'),
      commands.get('file.newFromTemplate') &&
        navButton('Templates', run('file.newFromTemplate'), 'file-plus'),
    ),
  );
}

function navButton(
  label: string,
  onclick: () => unknown,
  iconName: string,
  className = 'home-link',
): HTMLElement {
  return buildElement('button', { type: 'button', class: className, onclick }, icon(iconName), label);
}

function presetSection(app: App): HTMLElement {
  // `size` is what remains of a preset without name and note, so only width, height and units
  // reach `newDocument`.
  const row = buildElement(
    'div.preset-row',
    { id: 'home-presets', hidden: app.prefs.get('homeHidePresets') },
    START_SCREEN_PRESETS.map(({ name, note, ...size }) =>
      presetCard(name, note, pageShape(size.width, size.height), () => app.newDocument(size)),
    ),
    presetCard('More Presets', 'All sizes and settings', icon('ellipsis', 24), () =>
      app.commands.run('file.new'),
    ),
  );
  const toggle = buildElement('button.btn.small', {
    type: 'button',
    'aria-controls': 'home-presets',
    // May use `showState`, which is defined further down, because it runs only on a click.
    onclick: () => {
      row.hidden = !row.hidden;
      app.prefs.set('homeHidePresets', row.hidden);
      showState();
    },
  });
  // Derives label and `aria-expanded` from `row.hidden`, so they can't disagree with what is
  // visible.
  const showState = () => {
    toggle.textContent = row.hidden ? 'Show' : 'Hide';
    toggle.setAttribute('aria-expanded', String(!row.hidden));
  };
  // The button is created without a text and gets its first one here.
  showState();
  return buildElement(
    'section.home-section',
    buildElement('div.home-heading', buildElement('h3', 'Start a new file fast'), toggle),
    row,
  );
}

function presetCard(name: string, note: string, picture: ElementChild, onclick: () => unknown): HTMLElement {
  return buildElement(
    'button.preset',
    { type: 'button', onclick },
    buildElement('span.preset-picture', picture),
    buildElement('span.preset-name', name),
    buildElement('span.preset-note', note),
  );
}

function pageShape(width: number, height: number): HTMLElement {
  // Scales the longer side to 64 pixels and keeps the proportions. Letter, 612 x 792, becomes 49 x
  // 64, and Web, 1920 x 1080, becomes 64 x 36.
  const scale = PAGE_SIZE / Math.max(width, height);
  const side = (length: number) => `${Math.max(PAGE_MIN, Math.round(length * scale))}px`;
  return buildElement('span.preset-page', { style: { width: side(width), height: side(height) } });
}
