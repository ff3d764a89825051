/*
 * Lets the user pick a built-in or saved template from a grid of cards and opens a new document
 * made from it. The grid records the choice while the dialog only reports whether it was
 * confirmed. After that the document is built or loaded under a fresh name and handed to the app.
 * The two kinds of template are told apart by the properties they have, not by a tag.
 */
import { artworkReady } from '../../base/artwork-modules';
import type { Document } from '../../core/document/document';
import type { Editor } from '../../core/editor/editor';
import type { App } from '../../shell/app/app';
import { buildElement } from '../../shell/ui/build-element';
import { showDialog } from '../../shell/ui/dialogs';
import { icon } from '../../shell/ui/icons';
import { cardGrid, pagePicture } from './card-grid';
import { takeUntitledName } from './create-document';
import { TEMPLATES, type Template } from './templates';

/** A template that the user has saved. Sizes are in points. */
export interface UserTemplate {
  id: string;
  name: string;
  /** Size of the first artboard. */
  width: number;
  height: number;
  artboards: number;
  /** The URL of a picture. */
  thumb?: string | null;
}

declare module '../../shell/app/app' {
  interface AppExtras {
    /** The user's templates, if they are available. */
    userTemplates?: {
      list(): Promise<readonly UserTemplate[]>;
      /** Creates a document with this name. Throws if the template no longer exists. */
      load(id: string, documentName: string): Promise<Document>;
    };
  }
}

/**
 * In CSS pixels, for the longest side of a card's picture.
 */
const PICTURE_SIDE = 64;

/**
 * Keyed by template id. An id without an entry, such as `web-banner`, gets the general icon in
 * `pictureOf`.
 */
const ICONS: Record<string, string> = {
  'icon-grid': 'grid',
  'business-card': 'user',
  poster: 'image',
  'social-post': 'message-square',
};

/** Asks for a template and opens a new document from it. Returns null if the user cancels. */
export async function newFromTemplate(app: App): Promise<Editor | null> {
  // A failed or missing list of saved templates counts as empty, so the built-in ones can still be
  // used.
  const saved = (await app.userTemplates?.list().catch(() => [])) ?? [];
  const templates: (Template | UserTemplate)[] = [...TEMPLATES, ...saved];
  // Matches the card selected by `show(templates, 0)` below, so confirming at once opens the first
  // template.
  let [chosen] = templates;
  // The grid is built before the dialog exists, so this does nothing until `onOpen` puts the
  // dialog's `close` here.
  let confirm: (value: unknown) => void = () => {};
  const grid = cardGrid<Template | UserTemplate>({
    label: 'Templates',
    card: each => ({ picture: pictureOf(each), name: each.name, note: noteOf(each) }),
    onSelect: each => {
      chosen = each;
    },
    // Reads `confirm` at the time of the call. Passing `confirm` itself would keep the empty
    // function for good.
    onConfirm: () => confirm(true),
  });
  grid.show(templates, 0);
  const hint = 'Start from an editable layout. Everything is made of regular shapes and type.';
  const confirmed = await showDialog({
    title: 'New from Template',
    className: 'wide',
    body: buildElement('div.dialog-form', buildElement('p.form-description', hint), grid.el),
    buttons: [{ label: 'Cancel' }, { label: 'New', primary: true, value: true }],
    // Focuses the card that Tab would reach, so the arrow keys and Enter work at once.
    initialFocus: () => grid.el.querySelector('[tabindex="0"]'),
    onOpen: ({ close }) => {
      confirm = close;
    },
  });
  if (!confirmed) return null;
  await artworkReady();
  // The name is taken only after the user confirms, so a canceled dialog doesn't use up a number.
  const name = takeUntitledName(app);
  // A template without `build` can only have come from `app.userTemplates`, so that is set here.
  // If loading fails, the error goes to the caller and no document is added.
  const doc = 'build' in chosen ? chosen.build(name) : await app.userTemplates!.load(chosen.id, name);
  return app.addDocument(doc);
}

function noteOf(each: Template | UserTemplate): string {
  if ('note' in each) return each.note;
  const { artboards, width, height } = each;
  // One artboard shows its rounded size, so 100.4 x 50.6 reads "100 x 51 pt". With several, the
  // count is shown, since the size describes only the first.
  const size = artboards > 1 ? `${artboards} artboards` : `${Math.round(width)} x ${Math.round(height)} pt`;
  return `My template, ${size}`;
}

function pictureOf(each: Template | UserTemplate): HTMLElement {
  // A missing, null or empty picture falls through to the drawn page below.
  if ('thumb' in each && each.thumb) {
    // Limiting both sides without setting either keeps the picture's proportions.
    const longest = { 'max-width': `${PICTURE_SIDE}px`, 'max-height': `${PICTURE_SIDE}px` };
    return buildElement('img', { src: each.thumb, alt: '', style: longest });
  }
  return pagePicture(each.width, each.height, PICTURE_SIDE, icon(ICONS[each.id] ?? 'panels-top-left', 18));
}
