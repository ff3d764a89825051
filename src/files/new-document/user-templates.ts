/*
 * Keeps documents as named templates in one folder of the given storage backends and turns them
 * back into new documents. Saving leads from the active editor through the name dialog, and a
 * confirmation if the name is taken, to the store, which writes the document's bytes together with
 * an entry holding its size and thumbnail. Loading reads the bytes by id and parses them into a
 * document with a new name. Entries are addressed by id, so unique names depend on the replacing
 * done in save.
 */
import { UserError } from '../../base/user-error';
import type { Document } from '../../core/document/document';
import { newId } from '../../core/document/ids';
import type { App } from '../../shell/app/app';
import { documentBytesWithThumbnail } from '../document-bytes';
import { stripKnownExtension } from '../format/file-names';
import { parseDocument } from '../format/read-document';
import { KeptDocuments } from '../kept-documents';
import { lastingBackends } from '../lasting-backends';
import type { StorageBackend } from '../store/storage-backend';
import type { UserTemplate } from './template-dialog';

/** A stored template. Its name is unique. */
export interface TemplateEntry extends UserTemplate {
  thumb: string | null;
  /** Milliseconds since 1970. */
  savedAt: number;
}

const FOLDER = 'templates';

/** Stores the documents that the user has saved as templates. */
export class TemplateStore {
  private readonly documents: KeptDocuments<TemplateEntry>;

  constructor(backends: () => readonly StorageBackend[]) {
    this.documents = new KeptDocuments(backends);
  }

  list(): Promise<TemplateEntry[]> {
    return this.documents.list(FOLDER);
  }

  /** Saves a template and replaces one with the same name. Leaves out the comments. */
  async save(doc: Document, name: string): Promise<TemplateEntry> {
    // The recorded size is that of the first artboard; a document without artboards counts as 612
    // by 792.
    const { w: width, h: height } = doc.artboards[0] ?? { w: 612, h: 792 };
    const { bytes, thumb } = await documentBytesWithThumbnail(doc, { comments: false });
    const artboards = doc.artboards.length;
    const entry = { id: newId('tpl'), name, savedAt: Date.now(), width, height, artboards, thumb };
    // Must be read before the new entry is added, which has the same name and would otherwise be
    // removed too.
    const replaced = (await this.list()).filter(each => each.name === name);
    // Adding comes before removing, so a failed write leaves the old template in place.
    await this.documents.add(FOLDER, entry, bytes);
    for (const { id } of replaced) await this.remove(id);
    return entry;
  }

  remove(id: string): Promise<void> {
    return this.documents.remove(FOLDER, id);
  }

  async load(id: string, documentName: string): Promise<Document> {
    const blob = await this.documents.read(FOLDER, id);
    if (!blob) throw new UserError('This template is no longer available.');
    const { doc } = await parseDocument(blob);
    // Needs no undo step, since the document isn't open yet.
    const { info: _, ...root } = doc.root;
    // The new document gets its own name and doesn't inherit the info of the one saved as a
    // template.
    doc.nodes.set('root', { ...root, name: documentName });
    doc.comments = null;
    return doc;
  }
}

/** Asks for a name and saves the active document as a template. Returns undefined if the user cancels. */
export async function saveAsTemplate(app: App, templates: TemplateStore): Promise<TemplateEntry | undefined> {
  const { editor, dialogs } = app;
  if (!editor) return;
  const title = 'Save as Template';
  const answer = await dialogs.form<{ name: string }>({
    title,
    description: 'Templates appear under My Templates in File > New from Template on this device.',
    fields: [{ key: 'name', label: 'Template Name', value: stripKnownExtension(editor.name) }],
    okLabel: 'Save',
  });
  // A name of spaces only becomes empty and ends the save just like a cancel.
  const name = answer?.name.trim();
  if (!name) return;
  if ((await templates.list()).some(each => each.name === name)) {
    const message = `Replace the template "${name}"?`;
    if ((await dialogs.confirm({ title, message, okLabel: 'Replace' })) !== true) return;
  }
  const entry = await templates.save(editor.doc, name);
  // The entry is saved and returned in both cases; only the message depends on whether a lasting
  // backend exists.
  if (lastingBackends(app).length) app.notify(`Saved template "${name}".`);
  else
    app.notify(`"${name}" can't be kept: this browser stores nothing. It lasts until this window closes.`, {
      error: true,
    });
  return entry;
}
