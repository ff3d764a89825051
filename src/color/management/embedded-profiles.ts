import { bytesToDataUrl, dataUrlToBytes } from '../../base/image-bytes';
import type { Document } from '../../core/document/document';
import { profileById, registerProfile } from '../../engines/color/profiles/profile-registry';
import { ICC_MIME } from './profile-store';

/** Embeds a loaded profile in a document. Returns false for built-in profiles. */
export function embedProfile(doc: Document, id: string): boolean {
  const entry = profileById(id);
  const bytes = entry && entry.source !== 'builtin' && entry.bytes();
  if (!bytes) return false;
  const asset = id.replace(/^icc:/, 'icc-');
  if (!doc.assets.has(asset))
    doc.assets.set(asset, { mime: ICC_MIME, data: bytesToDataUrl(bytes, ICC_MIME), name: entry.name });
  return true;
}

/** Assigns a profile to a document as one undo step. Null stands for the working space. */
export function assignProfile(doc: Document, id: string | null): void {
  if (id) embedProfile(doc, id);
  doc.transact('Assign Profile', () => doc.updateRoot({ colorProfile: id ?? undefined }));
}

/** Registers the profiles embedded in a document and returns their ids. Invalid ones are skipped. */
export function registerEmbeddedProfiles(doc: Document): string[] {
  const ids: string[] = [];
  for (const { mime, data, name } of doc.assets.values()) {
    if (mime !== ICC_MIME) continue;
    try {
      const found = dataUrlToBytes(data);
      if (found) ids.push(registerProfile(found.bytes, { source: 'embedded', name: name || undefined }).id);
    } catch {
      // The profile is then reported as missing.
    }
  }
  return ids;
}
