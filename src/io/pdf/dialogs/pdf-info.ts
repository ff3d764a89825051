import { PdfDocument } from '../../../engines/pdf/objects/pdf-document';
import type { PdfPage } from '../../../engines/pdf/objects/pdf-page';
import { PdfReadError } from '../../../engines/pdf/objects/values';
import type { App } from '../../../shell/app/app';
import { pdfPasswordDialog } from './password-dialog';

/** What the dialogs show about a file before it is imported. */
export interface PdfInfo {
  doc: PdfDocument;
  title: string;
  pages: readonly PdfPage[];
}

function pdfInfo(source: PdfDocument | Uint8Array, options: { password?: string } = {}): PdfInfo {
  const doc = source instanceof PdfDocument ? source : new PdfDocument(source, options);
  return { doc, title: doc.title, pages: doc.pages };
}

/** Opens a file and asks for its password if it has one. Returns null when the user cancels. */
export async function openPDFInfo(app: App, bytes: Uint8Array, name: string): Promise<PdfInfo | null> {
  const attempt = (password?: string): PdfInfo | null => {
    try {
      return pdfInfo(bytes, { password });
    } catch (error) {
      if (error instanceof PdfReadError && error.code === 'password') return null;
      throw error;
    }
  };
  return attempt() ?? pdfPasswordDialog(app, { name, attempt });
}
