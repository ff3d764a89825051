/*
 * Shows a popover with a search field, a list of font families and a footer that can add the fonts
 * of the computer. Each change of the search text or of the available fonts runs render, which
 * filters the families and rebuilds all options. The focus stays in the search field while arrow
 * keys or the pointer move an active option, which Enter or a click picks. Bundled fonts are
 * loaded as their options scroll into view.
 */
import { clamp } from '../../base/numbers';
import { pluralCount } from '../../base/plural-count';
import { randomToken } from '../../base/random';
import {
  canListLocalFonts,
  type FontFamily,
  fontList,
  localFontFamilies,
} from '../../engines/type/fonts/catalog';
import { listLocalFonts, loadFontFace } from '../../engines/type/fonts/load-fonts';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { announce } from '../../shell/ui/notices/announce';
import { openPopover, type Popover } from '../../shell/ui/popover';
import { ownFace } from './own-face';
import { searchFamilies } from './search-families';

/**
 * How many options each key moves. The result is clamped, so the list doesn't wrap around at its
 * ends.
 */
const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1, PageDown: 8, PageUp: -8 };
/**
 * Names of errors that mean access was denied. They get a message of their own instead of the
 * browser's.
 */
const REFUSALS = new Set(['SecurityError', 'NotAllowedError']);

/** Opens a searchable list of all font families, each in its own typeface. */
export function openFontPicker(
  app: App,
  anchor: HTMLElement,
  current: string,
  onPick: (family: string) => unknown,
  label: string,
): Popover {
  return new FontPicker(app, current, onPick, label).open(anchor);
}

class FontPicker {
  private readonly app: App;
  private readonly current: string;
  private readonly onPick: (family: string) => unknown;
  private readonly label: string;
  /**
   * Random, so that the list and its options have ids of their own in the page, as aria-controls
   * and aria-activedescendant refer to them.
   */
  private readonly id = `fonts-${randomToken()}`;
  private readonly search: HTMLInputElement;
  private readonly list: HTMLElement;
  private readonly footer = buildElement('div.font-picker-footer');
  /** Loads fonts only when their option becomes visible. */
  private readonly inSight: IntersectionObserver;
  /**
   * Runs parallel to options: the same index means the same family in both, and active is an index
   * into them. Only render may replace the two, and it does so together.
   */
  private families: FontFamily[] = [];
  private options: HTMLElement[] = [];
  private active = 0;
  /**
   * Set by open. Picking needs it to close the popover.
   */
  private popover!: Popover;

  constructor(app: App, current: string, onPick: (family: string) => unknown, label: string) {
    this.app = app;
    this.current = current;
    this.onPick = onPick;
    this.label = label;
    this.search = buildElement('input.font-picker-search', {
      type: 'search',
      role: 'combobox',
      placeholder: 'Search fonts',
      autocomplete: 'off',
      spellcheck: 'false',
      'aria-label': `Search ${label.toLowerCase()}`,
      'aria-expanded': 'true',
      'aria-controls': this.id,
      'data-autofocus': '',
      oninput: () => this.render(),
    });
    this.list = buildElement('div.font-picker-list', {
      id: this.id,
      role: 'listbox',
      'aria-label': label,
      // The pointer activates without scrolling, since a list that moved under the pointer would
      // activate yet another option.
      onpointermove: event => this.activate(this.indexOf(event), false),
      onclick: event => this.pick(this.indexOf(event)),
    });
    this.inSight = new IntersectionObserver(
      entries => {
        for (const { isIntersecting, target } of entries) {
          if (!isIntersecting) continue;
          // One sighting is enough. The next render observes its new options afresh.
          this.inSight.unobserve(target);
          // Browsers can show installed fonts by name. Loading one would trigger a new layout of all text.
          const shown = this.families[this.options.indexOf(target as HTMLElement)];
          if (shown?.source === 'bundled') void loadFontFace(shown.family);
        }
      },
      { root: this.list },
    );
  }

  open(anchor: HTMLElement): Popover {
    const content = buildElement(
      'div.font-picker',
      { onkeydown: event => this.onKey(event) },
      this.search,
      this.list,
      this.footer,
    );
    this.offerLocalFonts();
    this.render();
    this.popover = openPopover(anchor, content, {
      label: this.label,
      placement: 'below',
      // Without this, the observer would go on watching options after the popover has closed.
      onClose: () => this.inSight.disconnect(),
    });
    // Repeated after render because scrolling to the current family has no effect until the list
    // is in the page.
    this.activate(this.active);
    return this.popover;
  }

  private render(): void {
    const query = this.search.value.trim();
    this.families = searchFamilies(fontList(), query);
    // The old options are about to be replaced, so they must no longer be watched.
    this.inSight.disconnect();
    this.options = this.families.map((family, i) => this.option(family, i));
    // One heading goes before the first local family, so local families have to come after the
    // bundled ones. The index is -1 if there are none. If only local families match, the first row
    // gets just the local heading.
    const firstLocal = this.families.findIndex(({ source }) => source === 'local');
    const rows: HTMLElement[] = [];
    this.options.forEach((option, i) => {
      if (i === firstLocal) rows.push(heading('Local Fonts'));
      else if (i === 0) rows.push(heading('Fonts'));
      rows.push(option);
    });
    this.list.replaceChildren(...(rows.length ? rows : [buildElement('p.panel-empty', 'No fonts match.')]));
    const chosen = this.families.findIndex(({ family }) => family === this.current);
    // While searching, the best match is active, so that Enter picks it. Without a query it is the
    // current family, or the first one if the current family isn't listed.
    this.activate(query ? 0 : Math.max(0, chosen));
    for (const [i, option] of this.options.entries())
      if (this.families[i].source === 'bundled') this.inSight.observe(option);
  }

  private option({ family, category, source, faces }: FontFamily, index: number): HTMLElement {
    const name = buildElement('span.font-name', family);
    name.style.fontFamily = ownFace(family);
    const styles = pluralCount(faces.length, 'style');
    return buildElement(
      'div.font-option',
      { id: `${this.id}-${index}`, role: 'option', 'aria-selected': String(family === this.current) },
      name,
      buildElement('span.font-kind', source === 'local' ? styles : category),
    );
  }

  /**
   * Returns -1 for a heading or the space between options, which activate and pick both ignore.
   */
  private indexOf(event: Event): number {
    return this.options.indexOf((event.target as Element).closest<HTMLElement>('.font-option')!);
  }

  /**
   * Marks an option by class and by aria-activedescendant, which tells screen readers about it
   * although the search field keeps the focus. In an empty list the attribute is cleared.
   */
  private activate(index: number, scroll = true): void {
    if (index < 0) return;
    this.options[this.active]?.classList.remove('active');
    this.active = index;
    const option = this.options[index];
    option?.classList.add('active');
    this.search.setAttribute('aria-activedescendant', option?.id ?? '');
    if (scroll) option?.scrollIntoView({ block: 'nearest' });
  }

  private pick(index: number): void {
    const family = this.families[index]?.family;
    if (!family) return;
    // Closes first, so that the callback can move the focus without the popover still being open.
    this.popover.close();
    this.onPick(family);
  }

  private onKey(event: KeyboardEvent): void {
    // These keys are handled by the popover.
    if (event.key === 'Escape' || event.key === 'Tab') return;
    // Keeps typed letters from reaching key handlers further up, such as shortcuts.
    event.stopPropagation();
    // Keys on the button in the footer keep their usual effect, so Enter presses it instead of
    // picking a font.
    if (event.target !== this.search) return;
    if (event.key === 'Enter') this.pick(this.active);
    else if (Object.hasOwn(STEPS, event.key))
      this.activate(clamp(this.active + STEPS[event.key], 0, this.options.length - 1));
    else return;
    // Reached only by the keys handled above. Others return earlier and edit the text as usual.
    event.preventDefault();
  }

  private offerLocalFonts(): void {
    if (!isSecureContext)
      this.footer.append(
        buildElement(
          'p.panel-note',
          'Browsers show the fonts of this computer only to pages that come by https.',
        ),
      );
    // No button if the browser can't list fonts or if they are already listed from an earlier use.
    if (!canListLocalFonts() || localFontFamilies().length) return;
    const button: HTMLButtonElement = buildElement(
      'button.btn',
      { type: 'button', onclick: () => this.listLocalFonts(button) },
      'Show Local Fonts',
    );
    this.footer.append(button);
  }

  private async listLocalFonts(button: HTMLButtonElement): Promise<void> {
    // Keeps the focus in the search field meanwhile, so that typing doesn't trigger shortcuts.
    this.search.focus();
    try {
      const count = await listLocalFonts();
      // Removed only on success, so that after a refusal the user can try again.
      button.remove();
      // Reads the search field anew, so text typed during the wait already filters the added
      // fonts.
      this.render();
      announce(`${pluralCount(count, 'local font family', 'local font families')} added.`);
    } catch (error) {
      const { name, message } = error as Error;
      // False for other errors, which then show their own message, or a general one if that is
      // empty.
      const refused = REFUSALS.has(name) && 'Access to local fonts was not granted.';
      this.app.notify(refused || message || 'Local fonts are unavailable.', { error: true });
    }
  }
}

/**
 * The presentation role keeps headings from counting as options of the listbox.
 */
const heading = (text: string) => buildElement('div.font-heading', { role: 'presentation' }, text);
