/*
 * Shows the matching fonts for lettering in the selection and applies the chosen one. `update`
 * derives the visible state from the selection, the drawn region and the last result, so `match`,
 * `choose`, `setRegion` and `clear` end with it. `match` fills the result, which remembers its own
 * document and objects; `replace` later works on those, while `apply` works on whatever text is
 * selected at that moment. The region belongs to the current selection and is dropped when that
 * changes.
 */
import { idsBounds } from '../../../core/bounds/node-bounds';
import { intersectRect } from '../../../core/bounds/rects';
import type { Document } from '../../../core/document/document';
import type { Editor } from '../../../core/editor/editor';
import type { Rect } from '../../../core/geometry/types';
import { transactionsEnded } from '../../../editing/operations/results';
import { loadFontFace } from '../../../engines/type/fonts/load-fonts';
import type { MenuSpec } from '../../../shell/commands/menu-types';
import { Panel } from '../../../shell/panels/panel';
import { buildElement } from '../../../shell/ui/build-element';
import { icon } from '../../../shell/ui/icons';
import { announce } from '../../../shell/ui/notices/announce';
import { panelSection, smallButton } from '../../../shell/ui/small-controls';
import { isServiceOffered } from '../../service/access';
import { generativeNotice } from '../../service/generative-controls';
import { RequestStrip } from '../../service/request-strip';
import {
  type IdentifiedLettering,
  identifyLettering,
  letteringSources,
  selectedEditableText,
} from './lettering';
import { applyMatchedFont, replaceWithMatchedText } from './matched-text';
import type { FontMatch } from './rank-fonts';
import { RegionStage } from './region-stage';
import './match-font-panel.css';

/** The result, with the document and objects to which it can be applied. */
interface Result extends IdentifiedLettering {
  /**
   * Kept from the time of the request, since the selection may be different when the result is
   * used.
   */
  doc: Document;
  ids: string[];
  rect: Rect;
}

const SAMPLE = 'Aa Bb Cc 123';

/** Finds fonts similar to the lettering in pictures or outlines, and replaces it with text. */
export class MatchFontPanel extends Panel {
  /**
   * Null stands for the whole selection.
   */
  private region: Rect | null = null;
  private result: Result | null = null;
  /**
   * An index into the matches of `result`; each new result resets it to 0.
   */
  private chosen = 0;
  /**
   * The objects and frame last handled by `update`, or an empty string without a usable selection.
   */
  private sourceKey = '';

  private readonly notice = generativeNotice(this.app);
  private readonly intro = buildElement(
    'div.match-intro',
    icon('match-font', 40),
    buildElement('h3', 'Start with a selection'),
    buildElement(
      'p',
      'Select a placed image with lettering, or type converted to outlines, to find matching fonts and make the text editable again.',
    ),
  );
  private readonly stage = new RegionStage(region => this.setRegion(region));
  private readonly whole = smallButton('Whole Selection', () => this.setRegion(null));
  private readonly regionNote = buildElement('span.panel-note');
  private readonly matchButton = buildElement(
    'button.btn.primary',
    { type: 'button', onclick: () => this.match() },
    icon('match-font', 16),
    'Match Font',
  );
  /**
   * Field initializers run in order, so the button must be declared before this strip, and both
   * before the section that holds them.
   */
  private readonly request = new RequestStrip(this.app, 'Reading the lettering', this.matchButton);
  private readonly regionSection = panelSection(
    'Region',
    this.stage.el,
    buildElement('div.match-row', this.whole, this.regionNote),
    buildElement('div.match-row', this.matchButton),
    this.request.progress,
    this.request.status,
  );
  private readonly text = buildElement('textarea', {
    rows: 2,
    spellcheck: 'false',
    'aria-label': 'Detected text',
  });
  private readonly list = buildElement('div.match-fonts', {
    role: 'listbox',
    tabindex: '0',
    'data-keeps-keys': '',
    'aria-label': 'Matching fonts',
    onkeydown: event => this.pressKey(event),
  });
  private readonly cover = buildElement('input', { type: 'checkbox', checked: true });
  private readonly coverRow = buildElement('label.check-row', this.cover, 'Cover the lettering in the image');
  private readonly replaceButton = buildElement(
    'button.btn.primary',
    { type: 'button', onclick: () => this.replace() },
    'Replace with Text',
  );
  private readonly applyButton = buildElement(
    'button.btn',
    { type: 'button', onclick: () => this.apply() },
    'Apply to Selected Type',
  );
  private readonly matchesSection = panelSection(
    'Matches',
    buildElement('label', 'Text', this.text),
    this.list,
    this.coverRow,
    buildElement('div.match-row', this.replaceButton, this.applyButton),
  );

  override build(): void {
    this.el.append(this.notice.el, this.intro, this.regionSection, this.matchesSection);
  }

  /**
   * Keeps a result that belongs to another document. Clearing the key makes the next `update` with
   * a usable selection draw the stage again.
   */
  override forget({ doc }: Editor): void {
    if (this.result?.doc === doc) this.result = null;
    this.region = null;
    this.sourceKey = '';
  }

  override menu(): MenuSpec[] {
    return [
      { label: 'Match Font', enabled: !!this.frame() && !this.request.isRunning, run: () => this.match() },
      { label: 'Use Whole Selection', enabled: !!this.region, run: () => this.setRegion(null) },
      '-',
      { label: 'Clear Results', enabled: !!this.result, run: () => this.clear() },
    ];
  }

  override update(): void {
    const { editor, result } = this;
    const ids = letteringSources(editor).map(({ id }) => id);
    const frame = this.frame();
    // Joins the ids and the numbers of the frame, so selecting other objects, or moving or
    // resizing them, counts as a new source and drops the drawn region.
    const key = frame ? [ids.join(), ...Object.values(frame)].join() : '';
    if (key !== this.sourceKey) {
      this.sourceKey = key;
      this.region = null;
      if (frame) void this.stage.show(editor!.doc, ids, frame);
    }
    // A result stays visible after the selection is gone, so the introduction appears only when
    // there is neither.
    this.intro.hidden = !!frame || !!result;
    this.regionSection.hidden = !frame;
    this.matchesSection.hidden = !result;
    this.stage.mark(this.region);
    this.whole.disabled = !this.region;
    this.regionNote.textContent = this.region ? 'Using the drawn region' : 'Using the whole selection';
    this.notice.refresh();
    this.matchButton.disabled = !frame || this.request.isRunning || !isServiceOffered(this.app);
    const match = result?.matches[this.chosen];
    // The option is offered only while the result belongs to the current document and at least one
    // of its images still exists; with outlines alone the row is hidden.
    this.coverRow.hidden =
      result?.doc !== editor?.doc || !result?.ids.some(id => result.doc.get(id)?.type === 'image');
    this.replaceButton.disabled = !match || result?.doc !== editor?.doc;
    // Unlike replacing, this doesn't need the document of the result to be the current one.
    this.applyButton.disabled = !match || !selectedEditableText(editor).length;
  }

  /** Identifies the typeface in the marked region, or in the whole selection. */
  async match(): Promise<void> {
    const frame = this.frame();
    // A drawn region is clipped to the frame, and an area without width or height ends the method
    // before any request.
    const rect = frame && (this.region ? intersectRect(this.region, frame) : frame);
    if (!rect?.w || !rect.h || !isServiceOffered(this.app)) return;
    // Taken before the wait, because the user may switch documents or change the selection while
    // the service works.
    const { doc } = this.editor!;
    const ids = letteringSources(this.editor).map(({ id }) => id);
    await this.request.run(async (provider, signal) => {
      const found = await identifyLettering(provider, doc, ids, rect, signal);
      // If the document was closed in the meantime, the answer is dropped and an earlier result
      // stays as it is.
      if (!this.app.editors.some(editor => editor.doc === doc)) return '';
      this.result = { ...found, doc, ids, rect };
      this.chosen = 0;
      this.text.value = found.answer.text;
      // The fonts are needed for the samples in the list, but the list doesn't wait for them.
      for (const { family, weight, style } of found.matches) loadFontFace(family, weight, style);
      this.showMatches();
      const [best] = found.matches;
      announce(
        best ? `${found.matches.length} matching fonts. Best match: ${best.family}` : 'No matching fonts',
      );
      return best ? '' : 'No similar fonts were found among your fonts.';
    });
    this.update();
  }

  /** Returns the bounding box of the selected pictures and outlines. */
  private frame(): Rect | null {
    const ids = letteringSources(this.editor).map(({ id }) => id);
    const bounds = ids.length ? idsBounds(this.editor!.doc, ids) : null;
    // A selection whose bounds have no width or height gives no frame, which hides the region
    // section and blocks matching.
    return bounds && bounds.w > 0 && bounds.h > 0 ? bounds : null;
  }

  private setRegion(region: Rect | null): void {
    const frame = this.frame();
    this.region = region && frame && intersectRect(region, frame);
    this.update();
  }

  private clear(): void {
    this.result = null;
    this.update();
  }

  private showMatches(): void {
    const { matches = [], answer } = this.result ?? {};
    // Uses up to 28 characters of the first line; `||` rather than `??` also replaces an empty
    // text with the sample.
    const sample = answer?.text.split('\n')[0].slice(0, 28) || SAMPLE;
    this.list.replaceChildren(...matches.map((match, i) => this.option(match, i, sample)));
  }

  private option({ family, weight, style, reason, score }: FontMatch, index: number, sample: string) {
    // The quotes from `JSON.stringify` keep a family name with spaces, commas or digits a single
    // CSS name.
    const fontFamily = `${JSON.stringify(family)}, var(--font, sans-serif)`;
    return buildElement(
      'div',
      {
        role: 'option',
        'aria-selected': String(index === this.chosen),
        onclick: () => this.choose(index),
        ondblclick: () => this.replace(),
      },
      buildElement(
        'div.match-sample',
        { style: { fontFamily, fontWeight: String(weight), fontStyle: style } },
        sample,
      ),
      buildElement('div', family),
      buildElement('div.panel-note', `${reason} · ${Math.round(100 * score)}%`),
    );
  }

  private choose(index: number): void {
    this.chosen = index;
    // Changes the existing options instead of building new ones, so the elements being clicked
    // stay in the list.
    for (const [i, option] of [...this.list.children].entries()) option.ariaSelected = String(i === index);
    this.list.children[index]?.scrollIntoView({ block: 'nearest' });
    this.update();
  }

  private pressKey(event: KeyboardEvent): void {
    const count = this.result?.matches.length ?? 0;
    // The arrows wrap around: with 5 matches, Down goes from 4 to 0 and Up from 0 to 4. Without
    // matches the remainders are NaN, but the check below returns before they are used.
    const places: Record<string, number> = {
      ArrowDown: (this.chosen + 1) % count,
      ArrowUp: (this.chosen + count - 1) % count,
      Home: 0,
      End: count - 1,
    };
    if (!count || (event.key !== 'Enter' && !Object.hasOwn(places, event.key))) return;
    event.preventDefault();
    // Enter changes selected type if there is some, and otherwise replaces the matched objects.
    if (event.key !== 'Enter') this.choose(places[event.key]);
    else if (selectedEditableText(this.editor).length) this.apply();
    else void this.replace();
  }

  private async replace(): Promise<void> {
    const { editor, result } = this;
    const font = result?.matches[this.chosen];
    // The stored ids mean something only in the document they came from.
    if (!editor || !font || result.doc !== editor.doc) return;
    const { doc, ids, rect, answer } = result;
    try {
      // The font must be loaded before the text is measured.
      await loadFontFace(font.family, font.weight, font.style);
      await transactionsEnded(doc);
      // Looked up after both waits, since objects may have been deleted since the match; those
      // that are left are still passed on.
      const sources = ids.flatMap(id => doc.get(id) ?? []);
      if (!sources.length) {
        this.request.say('The matched objects are gone. Select them and match again.');
        return;
      }
      const wanted = {
        sources,
        rect,
        font,
        answer,
        text: this.text.value,
        cover: this.cover.checked,
      };
      doc.transact('Replace with Matched Text', () =>
        editor.select([replaceWithMatchedText(editor, wanted)]),
      );
      announce(`Set as editable text in ${font.family}`);
    } catch (error) {
      // Shows errors from loading the font as well as from the replacement, so the promise doesn't
      // reject for them.
      this.request.say((error as Error).message);
    }
  }

  private apply(): void {
    const font = this.result?.matches[this.chosen];
    const texts = selectedEditableText(this.editor);
    if (!font || !texts.length) return;
    const { doc } = this.editor!;
    doc.transact('Apply Matched Font', () => applyMatchedFont(doc, texts, font));
    announce(`Applied ${font.family}`);
  }
}
