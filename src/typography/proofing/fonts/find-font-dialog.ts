import { pluralCount } from '../../../base/plural-count';
import { familyFaces, familyNames } from '../../../engines/type/fonts/catalog';
import { loadFontFace } from '../../../engines/type/fonts/load-fonts';
import { deliverFiles, safeFileName } from '../../../files/deliver-files';
import type { App } from '../../../shell/app/app';
import { buildElement, type ElementChild } from '../../../shell/ui/build-element';
import { formKit } from '../../../shell/ui/form-kit';
import { optionElements, type SelectOption, selectField } from '../../../shell/ui/small-controls';
import { activeTypeSession } from '../../../type/attributes/type-targets';
import { endEditing } from '../../../type/editing/end-editing';
import { chosenFace, faceOptions } from '../../fonts/face-options';
import { ownFace } from '../../fonts/own-face';
import { rewriteText } from '../texts/document-texts';
import type { PlacedRange } from '../texts/next-range';
import { showInText } from '../texts/show-text';
import { WordList } from '../word-list';
import { nextFontMatch, placeOutOfReach, selectableTexts } from './find-font';
import {
  closestFamily,
  type FontAttrs,
  type FontUse,
  fontAttrsFor,
  fontDisplayName,
  fontUsage,
} from './font-usage';
import { recentFontList } from './recent-fonts';
import { replaceFontInText, replaceFontsInUse } from './replace-fonts';
import './font-dialogs.css';

const SOURCES = [
  { value: 'all', label: 'All Available Fonts' },
  { value: 'doc', label: 'Fonts in Document' },
  { value: 'recent', label: 'Recent Fonts' },
] as const;
/** The option for the closest available weight and style. */
const CLOSEST = 'keep';

/** Opens a dialog that lists the fonts of the document, finds text by font and replaces fonts. */
export async function findFontDialog(app: App): Promise<void> {
  if (!app.editor) return;
  const dialog = new FindFontDialog(app);
  await app.dialogs.open({
    title: 'Find/Replace Font',
    className: 'wide',
    hasPreview: true,
    body: dialog.el,
    buttons: [{ label: 'Done' }],
    initialFocus: () => dialog.list.el,
    onClose: () => activeTypeSession(app)?.focus(),
  });
}

class FindFontDialog {
  readonly el: HTMLElement;
  readonly list = new WordList({
    label: 'Fonts in the document',
    onChoose: index => this.choose(index),
  });
  private readonly app: App;
  private readonly heading = buildElement('h3.section-title');
  private readonly status = buildElement('p.font-status', { role: 'status' });
  private readonly source = selectField('From', SOURCES, 'all', () => this.listFamilies());
  private readonly family = selectField('Font', [], null, () => this.listFaces());
  private readonly face = selectField('Style', []);
  private readonly save: HTMLButtonElement;
  /** Buttons that need a selected font. */
  private readonly actions: HTMLButtonElement[];
  private fonts: FontUse[] = [];
  private key: string | null = null;
  private match: PlacedRange | null = null;

  constructor(app: App) {
    this.app = app;
    this.save = this.button('Save List', () => this.saveList());
    this.actions = [
      this.button('Find', () => this.find()),
      this.button('Change', () => this.change()),
      this.button('Change All', () => this.changeAll()),
      this.button('Select Objects', () => this.selectObjects()),
    ];
    this.el = buildElement(
      'div.find-font',
      buildElement('section', this.heading, this.list.el, buildElement('div.font-actions', this.save)),
      buildElement(
        'section',
        buildElement('h3.section-title', 'Replace With'),
        buildElement(
          'div.form-rows',
          formKit.row('From', this.source.el),
          formKit.row('Font', this.family.el),
          formKit.row('Style', this.face.el),
        ),
        buildElement('div.font-actions', this.actions),
        this.status,
      ),
    );
    this.refresh();
    this.listFamilies();
    const { chosen } = this;
    if (!chosen?.missing) return;
    this.family.set(closestFamily(chosen.family));
    this.listFaces();
  }

  private get doc() {
    return this.app.editor!.doc;
  }

  private get chosen(): FontUse | undefined {
    return this.fonts.find(({ key }) => key === this.key);
  }

  /** The attributes that replace the selected font. */
  private get wanted(): FontAttrs | null {
    const { chosen } = this;
    const family = this.family.el.value;
    if (!family || !chosen) return null;
    const { value } = this.face.el;
    const { weight, style } = value === CLOSEST ? chosen : chosenFace(value);
    return fontAttrsFor(family, weight, style);
  }

  private refresh(): void {
    this.fonts = fontUsage(this.doc);
    if (!this.chosen) this.key = this.fonts[0]?.key ?? null;
    const missing = this.fonts.filter(font => font.missing).length;
    this.heading.textContent = `Fonts in Document (${this.fonts.length})${missing ? ` — ${missing} missing` : ''}`;
    const chosen = this.fonts.findIndex(({ key }) => key === this.key);
    this.list.show(this.fonts.map(fontRow), chosen, 'This document has no type.');
    this.save.disabled = !this.fonts.length;
    for (const action of this.actions) action.disabled = !this.key;
  }

  private choose(index: number): void {
    this.key = this.fonts[index].key;
    this.match = null;
    this.refresh();
  }

  private listFamilies(): void {
    const families = {
      all: familyNames,
      doc: () => [...new Set(this.fonts.filter(({ missing }) => !missing).map(({ family }) => family))],
      recent: () => recentFontList(this.app),
    }[this.source.el.value as (typeof SOURCES)[number]['value']]();
    const { el } = this.family;
    const before = el.value;
    fill(
      el,
      families.map(family => ({ value: family, label: family })),
    );
    el.disabled = !families.length;
    if (families.includes(before)) el.value = before;
    this.listFaces();
  }

  private listFaces(): void {
    const family = this.family.el.value;
    const faces = family ? familyFaces(family) : [];
    fill(this.face.el, [{ value: CLOSEST, label: 'Closest to the original' }, ...faceOptions(faces)]);
  }

  private find(): void {
    if (!this.key) return;
    this.match = nextFontMatch(this.doc, this.key, this.match);
    if (this.match) showInText(this.app, this.match.id, this.match);
    const place = placeOutOfReach(this.doc, this.chosen);
    const none = place ? `Found in ${place}.` : 'No text uses this font.';
    this.status.textContent = this.match ? '' : none;
  }

  private change(): void {
    const { key, wanted } = this;
    if (!wanted || !key) return;
    if (!this.match) this.find();
    const { match } = this;
    if (!match) return;
    const { id, start, end } = match;
    const change = { key, attrs: wanted };
    this.doc.transact('Change Font', () =>
      rewriteText(this.doc, id, node => replaceFontInText(node, change, start, end)),
    );
    activeTypeSession(this.app)?.changed();
    this.app.emit('font-applied', wanted.fontFamily);
    this.refresh();
    if (this.key === key) this.find();
    else this.match = null;
    this.status.textContent = `Changed to ${wanted.fontFamily}.`;
  }

  private changeAll(): void {
    const { key, wanted, chosen } = this;
    if (!wanted || !key) return;
    const count = replaceFontsInUse(this.app, [{ key, attrs: wanted }]);
    this.status.textContent = `Changed ${chosen ? fontDisplayName(chosen) : 'the font'} in ${pluralCount(count, 'object')}.`;
    this.match = null;
    this.refresh();
  }

  private selectObjects(): void {
    const { app, doc, chosen } = this;
    endEditing(app, { select: false });
    if (app.toolId !== 'selection' && app.toolId !== 'direct-selection')
      app.setTool(app.lastSelectionTool || 'selection');
    const ids = selectableTexts(doc, chosen);
    app.editor!.select(ids);
    this.status.textContent = `Selected ${pluralCount(ids.length, 'object')}.`;
  }

  private async saveList(): Promise<void> {
    const { app, fonts } = this;
    const base = (app.editor!.name || 'Document').replace(/\.[^.]+$/, '');
    const lines = fonts.map(font =>
      [
        fontDisplayName(font),
        pluralCount(font.objects.size, 'object'),
        pluralCount(font.chars, 'character'),
        ...(font.missing ? ['missing'] : []),
      ].join('\t'),
    );
    const text = `${[`Fonts in ${base}`, '', ...lines].join('\n')}\n`;
    const file = { name: safeFileName(`${base} fonts.txt`), blob: new Blob([text], { type: 'text/plain' }) };
    if (await deliverFiles(app, [file])) this.status.textContent = 'Saved the font list.';
  }

  private button(label: string, act: () => unknown): HTMLButtonElement {
    return buildElement(
      'button.btn',
      { type: 'button', onclick: () => this.app.commands.attempt(act) },
      label,
    );
  }
}

function fontRow(font: FontUse): ElementChild {
  const name = buildElement('span.font-name', fontDisplayName(font));
  if (!font.missing) {
    void loadFontFace(font.family, font.weight, font.style === 'italic' ? 'italic' : 'normal');
    Object.assign(name.style, {
      fontFamily: ownFace(font.family),
      fontWeight: String(font.weight),
      fontStyle: font.style,
    });
  }
  const badge = { 'data-tip': 'Not available: shown with a substitute font' };
  return [
    name,
    font.missing && buildElement('span.font-missing', badge, 'Missing'),
    buildElement('span.named-list-detail', pluralCount(font.objects.size, 'object')),
  ];
}

function fill(el: HTMLSelectElement, options: readonly SelectOption[]): void {
  el.replaceChildren(...optionElements(options.length ? options : [{ value: '', label: 'None' }]));
}
