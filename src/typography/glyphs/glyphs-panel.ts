/*
 * Shows the glyphs of one chosen font in a grid and puts the picked glyph into the text being
 * edited. A change of face goes through `pickFont`, which empties the panel and then renders again
 * as the main file and the complete font arrive; changes of filter, zoom or text selection go
 * straight to `render`. `render` fills the grid and ends in `showChosen`, which derives the
 * alternates row and the status line from the focused glyph. Cell size, following and the recent
 * glyphs live in the preferences, so they are read there each time instead of being kept in
 * fields.
 */
import { deepEqual } from '../../base/equal';
import { pluralCount } from '../../base/plural-count';
import {
  type Face,
  faceInFamily,
  faceStyleName,
  familyFaces,
  familyNames,
  REGULAR,
} from '../../engines/type/fonts/catalog';
import { glyphAlternates, glyphCharacter } from '../../engines/type/fonts/glyph-alternates';
import { fontEvents } from '../../engines/type/fonts/load-fonts';
import type { ParsedFont } from '../../engines/type/fonts/parsed-font';
import { loadParsedFont } from '../../engines/type/fonts/read-fonts';
import { clusterStartBefore } from '../../engines/type/layout/clusters';
import { MIXED } from '../../engines/type/layout/styled-ranges';
import type { MenuSpec } from '../../shell/commands/menu-types';
import { Panel } from '../../shell/panels/panel';
import { buildElement } from '../../shell/ui/build-element';
import { iconButton, optionElements } from '../../shell/ui/small-controls';
import { setTabStop, stepFocus } from '../../shell/ui/tab-stop';
import { getCharAttrs } from '../../type/attributes/type-attributes';
import { activeTypeSession } from '../../type/attributes/type-targets';
import { chosenFace, faceOptions, faceValue } from '../fonts/face-options';
import { glyphCell } from './glyph-cell';
import { GlyphGrid } from './glyph-grid';
import {
  blocksOf,
  codePointLabel,
  GLYPH_SHOW_OPTIONS,
  type GlyphFilter,
  glyphCodePoint,
  glyphList,
} from './glyph-lists';
import { insertGlyph } from './insert-glyph';
import { faceOf, type NamedFace, recentCell, rememberGlyph, SMALL_CELL } from './recent-glyphs';
import { loadWholeFont } from './whole-font';
import './glyphs-panel.css';

/**
 * Must stay in ascending order: `setZoom` steps to the neighboring entry, and the first and last
 * entries decide when the zoom buttons are disabled. It must also contain 40, the fallback of
 * `size`.
 */
const GLYPH_CELL_SIZES = [24, 32, 40, 52, 68];

/**
 * The row is one-dimensional, so the vertical arrows step through it as well.
 */
const ARROWS = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

/** Shows all glyphs of a font and inserts them into text. */
export class GlyphsPanel extends Panel {
  /** The chosen face. Fonts that were requested before it and load later are ignored. */
  private face: NamedFace | null = null;
  /** The font of the chosen face, or null if it isn't available. Undefined while it is loading. */
  private font: ParsedFont | null | undefined;
  /** The face of the text that the panel followed last. */
  private followed: NamedFace | null = null;
  /**
   * Set by `setFilter`, and put back to `all` by `fillShow` when a loaded font doesn't offer the
   * chosen block.
   */
  private filter: GlyphFilter = 'all';
  /**
   * The family names last put into the menu, joined by line breaks. `fillFamilies` compares
   * against it to avoid rebuilding an unchanged menu.
   */
  private listedFamilies = '';

  private readonly grid = new GlyphGrid({
    focus: () => this.showChosen(),
    insert: glyph => this.insert(glyph),
  });
  private readonly show = this.select('Show', value => this.setFilter(value as GlyphFilter));
  private readonly families = this.select('Font family', value => void this.pickFont(value));
  /**
   * The menu gets its options in `pickFont`, after `face` is set, so `face` isn't null when the
   * user chooses a style.
   */
  private readonly faces = this.select(
    'Font style',
    value => void this.pickFont(this.face!.family, chosenFace(value)),
  );
  /**
   * Has to be declared before `recentRow`, which takes it as a child while the fields are
   * initialized. The same goes for `alternates` and `alternatesRow`.
   */
  private readonly recent = this.row('Recently used glyphs');
  private readonly recentRow = buildElement('div.glyph-row', 'Recently used', this.recent);
  private readonly alternates = this.row('Alternates of the selected glyph');
  private readonly alternatesRow = buildElement('div.glyph-row', 'Alternates', this.alternates);
  private readonly smaller = iconButton('zoom-out', 'Smaller glyphs', () => this.setZoom(-1));
  private readonly larger = iconButton('zoom-in', 'Larger glyphs', () => this.setZoom(1));
  private readonly status = buildElement('p.panel-note', { role: 'status' });

  override build(): void {
    this.el.append(
      buildElement('label.glyph-show', 'Show', this.show),
      this.recentRow,
      this.grid.el,
      this.alternatesRow,
      buildElement('div.glyph-fonts', this.families, this.faces, this.smaller, this.larger),
      this.status,
    );
    this.app.own(fontEvents.on('local', () => this.visible && this.fillFamilies()));
    this.fillShow();
    this.fillFamilies();
    this.renderRecent();
    // As long as no font has been picked, this only sets the state of the zoom buttons.
    this.render();
  }

  /** Follows the font of the text if the option is on. */
  override update(): void {
    const attrs = this.editor && getCharAttrs(this.app);
    const family = attrs && attrs.fontFamily !== MIXED ? attrs.fontFamily : '';
    // Text with several weights or styles has no single face to show, so the regular one stands in
    // for it.
    const isMixed = !attrs || attrs.fontWeight === MIXED || attrs.fontStyle === MIXED;
    const face = isMixed ? REGULAR : ({ weight: attrs.fontWeight, style: attrs.fontStyle } as Face);
    const ofText = { family, ...face };
    // Without a chosen face the font of the text is taken even if following is off, so that the
    // panel has something to show.
    const follows = this.app.prefs.get('glyphsFollow') || !this.face;
    // Compares with the face followed last, not with the one shown. If the text stays in family A
    // and the user picks family B here, later updates leave B in place until the face of the text
    // changes.
    if (family && follows && !deepEqual(ofText, this.followed)) {
      this.followed = ofText;
      void this.pickFont(family, face);
    } else if (!this.face) void this.pickFont(familyNames()[0] ?? 'Inter');
    else if (this.filter === 'alternates' || !this.font) this.render();
  }

  override menu(): MenuSpec[] {
    const { app, font, grid, size } = this;
    const { prefs } = app;
    const { focused } = grid;
    return [
      {
        label: 'Show',
        submenu: GLYPH_SHOW_OPTIONS.map(({ value, label }) => ({
          label,
          choice: true,
          checked: this.filter === value,
          run: () => this.setFilter(value),
        })),
      },
      '-',
      {
        label: 'Insert Glyph',
        enabled: focused !== null && !!font && !!activeTypeSession(app),
        run: () => focused !== null && this.insert(focused),
      },
      {
        label: 'Follow the Selected Text',
        checked: prefs.get('glyphsFollow'),
        // Updates at once, so a text face that hasn't been followed yet is shown without waiting
        // for the next change of selection.
        run: () => {
          prefs.set('glyphsFollow', !prefs.get('glyphsFollow'));
          this.update();
        },
      },
      '-',
      { label: 'Smaller Glyphs', enabled: size > GLYPH_CELL_SIZES[0], run: () => this.setZoom(-1) },
      { label: 'Larger Glyphs', enabled: size < GLYPH_CELL_SIZES.at(-1)!, run: () => this.setZoom(1) },
      '-',
      {
        label: 'Clear Recently Used Glyphs',
        enabled: prefs.get('glyphsRecent').length > 0,
        run: () => {
          prefs.set('glyphsRecent', []);
          this.renderRecent();
        },
      },
    ];
  }

  /** Shows the font of a family that is closest to the wanted weight and style. */
  async pickFont(family: string, wanted: Face = this.face ?? REGULAR): Promise<void> {
    const face = { family, ...faceInFamily(family, wanted) };
    // This new object also identifies the request: the loop below compares it by reference, so
    // even picking the same face twice leaves only the later call active.
    this.face = face;
    // Undefined makes `render` return before it touches the grid, which keeps the loading message
    // visible.
    this.font = undefined;
    this.fillFamilies();
    this.faces.replaceChildren(...optionElements(faceOptions(familyFaces(family))));
    this.faces.value = faceValue(face);
    this.say(`Loading ${family}…`);
    this.grid.startOver();
    // Shows the main file first, followed by the complete font.
    for (const load of [loadParsedFont, loadWholeFont]) {
      // A failed load counts as null, which is shown as a font that isn't available.
      const font = await load(faceOf(face)).catch(() => null);
      // Another face was picked during the wait. Going on would overwrite its font with this one.
      if (face !== this.face) return;
      this.font = font;
      // Has to come before `render`, since it can reset the filter that `render` reads.
      this.fillShow();
      this.render();
    }
  }

  private get size(): number {
    // A stored size that isn't in the list would give index -1 in `setZoom`, so 40 is used
    // instead.
    const size = this.app.prefs.get('glyphsZoom');
    return GLYPH_CELL_SIZES.includes(size) ? size : 40;
  }

  private setFilter(filter: GlyphFilter): void {
    this.filter = filter;
    // The panel menu sets the filter too, so the select element has to be brought in line here.
    this.show.value = filter;
    this.grid.startOver();
    this.render();
  }

  private setZoom(delta: 1 | -1): void {
    // Beyond either end the entry is undefined and the preference stays as it is. From 40, a delta
    // of 1 gives 52; from 24, a delta of -1 reads index -1 and changes nothing.
    const next = GLYPH_CELL_SIZES[GLYPH_CELL_SIZES.indexOf(this.size) + delta];
    if (next) this.app.prefs.set('glyphsZoom', next);
    this.render();
  }

  private render(): void {
    const { font, filter, size } = this;
    this.smaller.disabled = size === GLYPH_CELL_SIZES[0];
    this.larger.disabled = size === GLYPH_CELL_SIZES.at(-1);
    // Still loading. The zoom buttons above are up to date anyway, because they don't depend on
    // the font.
    if (font === undefined) return;
    const missing = this.editor ? 'No font' : 'No document';
    const none =
      filter === 'alternates'
        ? 'Select characters in type to see their alternates.'
        : 'No glyphs in this category.';
    // The selected text matters only to the filter `alternates`, which is why `update` renders
    // again for that filter even if the font is unchanged.
    const glyphs = font ? glyphList(font, filter, this.selectedText()) : [];
    this.grid.show(font, glyphs, size, font ? none : missing);
    this.showChosen();
  }

  /** Returns the selected text, or the character before the caret. */
  private selectedText(): string {
    const session = activeTypeSession(this.app);
    const text = session?.node?.text;
    if (!session || !text) return '';
    const { start, end } = session.range;
    // With a bare caret, takes the whole cluster before it, which can be longer than one UTF-16
    // unit.
    return start < end ? session.selectedText : text.slice(clusterStartBefore(text, start), start);
  }

  /** Shows information about the selected glyph, or about the font. */
  private showChosen(): void {
    const { font, face } = this;
    const glyph = this.grid.focused;
    // Empty while a font is loading or no glyph is focused, which hides the row of alternates
    // before the early return below.
    const others = font && glyph !== null ? (glyphAlternates(font).alts.get(glyph) ?? []) : [];
    this.alternatesRow.hidden = !others.length;
    this.alternates.replaceChildren(
      ...others.map(({ glyph: other, tag }) => {
        const cell = glyphCell(font!, other, SMALL_CELL);
        cell.classList.add('small');
        cell.dataset.tip = tag;
        cell.ariaLabel += ` (${tag})`;
        cell.addEventListener('dblclick', () => this.insert(other));
        return cell;
      }),
    );
    // Runs after the cells are replaced, because it reads the new children. The first one becomes
    // the stop for the Tab key.
    setTabStop(
      [...(this.alternates.children as Iterable<HTMLElement>)],
      this.alternates.firstElementChild as HTMLElement,
    );
    if (!face || font === undefined) return;
    if (!font) this.say(`The glyphs of ${face.family} are not available.`);
    else if (glyph === null)
      this.say(`${face.family} ${faceStyleName(face.weight, face.style)}: ${font.glyphs.length} glyphs`);
    else this.say(describeGlyph(font, glyph, others.length));
  }

  /**
   * Builds the row anew from the preference, so it has to be called after each change to
   * `glyphsRecent`.
   */
  private renderRecent(): void {
    const entries = this.app.prefs.get('glyphsRecent');
    this.recentRow.hidden = !entries.length;
    const cells = entries.map(entry =>
      recentCell(entry, font => {
        // Uses the face stored in the entry, which can differ from the one the panel shows. If
        // nothing was inserted, the order of the recent glyphs stays the same.
        if (!insertGlyph(this.app, font, entry.glyph, faceOf(entry))) return;
        rememberGlyph(this.app.prefs, entry);
        this.renderRecent();
      }),
    );
    setTabStop(cells, cells[0]);
    this.recent.replaceChildren(...cells);
  }

  /**
   * Inserts a glyph of the shown font. The glyph is remembered only if the insertion succeeded.
   */
  private insert(glyph: number): void {
    const { app, font, face } = this;
    if (!font || !face || !insertGlyph(app, font, glyph, faceOf(face))) return;
    rememberGlyph(app.prefs, { ...face, glyph });
    this.renderRecent();
  }

  /** Updates the filter menu with the categories and the Unicode blocks of the font. */
  private fillShow(): void {
    const blocks = this.font ? blocksOf(this.font) : [];
    const options = blocks.map(name => ({ value: `block:${name}`, label: name, group: 'Unicode blocks' }));
    this.show.replaceChildren(...optionElements([...GLYPH_SHOW_OPTIONS, ...options]));
    const isOffered = [...this.show.options].some(({ value }) => value === this.filter);
    // Without a font no blocks are listed, so a missing block says nothing about the choice. The
    // filter is therefore kept until a loaded font shows that it lacks the block.
    if (!isOffered && this.font) this.filter = 'all';
    // Replacing the options loses the selection, so it is set again.
    this.show.value = this.filter;
  }

  private fillFamilies(): void {
    const names = familyNames();
    const family = this.face?.family ?? '';
    // A chosen family that the catalog doesn't list still needs an option, or the select element
    // couldn't display it.
    if (family && !names.includes(family)) names.push(family);
    const key = names.join('\n');
    if (key !== this.listedFamilies)
      this.families.replaceChildren(...optionElements(names.map(value => ({ value, label: value }))));
    this.listedFamilies = key;
    this.families.value = family;
  }

  private say(text: string): void {
    // The element is a live region, so rewriting the same text could make screen readers announce
    // it again.
    if (this.status.textContent !== text) this.status.textContent = text;
  }

  /**
   * The change event fires for choices by the user, not when code assigns `value`. The methods
   * above can therefore set the value without calling `onChange`.
   */
  private select(label: string, onChange: (value: string) => void): HTMLSelectElement {
    const select: HTMLSelectElement = buildElement('select.select', {
      'aria-label': label,
      onchange: () => onChange(select.value),
    });
    return select;
  }

  /** Builds a row of small cells with keyboard navigation. Enter inserts a glyph. */
  private row(label: string): HTMLElement {
    const row: HTMLElement = buildElement('div.glyph-cells', {
      role: 'listbox',
      'aria-label': label,
      'aria-orientation': 'horizontal',
      onkeydown: event => {
        const cell = event.target as HTMLElement;
        // Only cells with `data-glyph` are handled here, as indexes into the shown font. Cells of
        // recent glyphs insert themselves on Enter and stop the event before it gets here.
        if (event.key === 'Enter' && cell.dataset.glyph) {
          event.preventDefault();
          event.stopPropagation();
          this.insert(Number(cell.dataset.glyph));
        } else stepFocus(event, [...(row.children as Iterable<HTMLElement>)], ARROWS);
      },
    });
    return row;
  }
}

/**
 * Joins name, encoding and number of alternates. A glyph without a code point is described by the
 * character it stands for, if there is one: an unnamed glyph 812 with neither reads "Glyph 812 ·
 * unencoded".
 */
function describeGlyph(font: ParsedFont, glyph: number, alternates: number): string {
  const codePoint = glyphCodePoint(font, glyph);
  const character = glyphCharacter(font, glyph);
  const parts = [
    font.glyphs.get(glyph)?.name || `Glyph ${glyph}`,
    codePoint !== null ? codePointLabel(codePoint) : character ? `alternate of ${character}` : 'unencoded',
  ];
  if (alternates) parts.push(pluralCount(alternates, 'alternate'));
  return parts.join(' · ');
}
