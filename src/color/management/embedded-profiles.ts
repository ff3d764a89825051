import { bytesToDataUrl, dataUrlToBytes } from '../../base/image-bytes';
import type { Document } from '../../core/document/document';
import { profileById, registerProfile } from '../../engines/color/profiles/profile-registry';
import { ICC_MIME } from './profile-store';

/** Puts a loaded profile into a document, which then has it wherever it is opened. Answers false for built-in ones. */
export function embedProfile(doc: Document, id: string): boolean {
  const entry = profileById(id);
  const bytes = entry && entry.source !== 'builtin' && entry.bytes();
  if (!bytes) return false;
  const asset = id.replace(/^icc:/, 'icc-');
  if (!doc.assets.has(asset))
    doc.assets.set(asset, { mime: ICC_MIME, data: bytesToDataUrl(bytes, ICC_MIME), name: entry.name });
  return true;
}

/** Changes what a document's colours are meant in, as one undo step; null means the working space. */
export function assignProfile(doc: Document, id: string | null): void {
  if (id) embedProfile(doc, id);
  doc.transact('Assign Profile', () => doc.updateRoot({ colorProfile: id ?? undefined }));
}

/** Makes the profiles known that a document carries, and answers their ids. Damaged ones are passed over. */
export function registerEmbeddedProfiles(doc: Document): string[] {
  const ids: string[] = [];
  for (const { mime, data, name } of doc.assets.values()) {
    if (mime !== ICC_MIME) continue;
    try {
      const found = dataUrlToBytes(data);
      if (found) ids.push(registerProfile(found.bytes, { source: 'embedded', name: name || undefined }).id);
    } catch {
      // The document then counts as one whose profile is missing.
    }
  }
  return ids;
}
