import { DOCUMENT_EXTENSION, DOCUMENT_MIME } from './format/file-names';

/** Files that the browser's own pickers show together. */
export interface PickerFileType {
  description: string;
  accept: Record<string, string[]>;
}

declare global {
  interface Window {
    showOpenFilePicker?(options: {
      multiple?: boolean;
      types?: PickerFileType[];
    }): Promise<FileSystemFileHandle[]>;
    showSaveFilePicker?(options: {
      suggestedName?: string;
      types?: PickerFileType[];
    }): Promise<FileSystemFileHandle>;
  }
}

const DOCUMENTS = { [DOCUMENT_MIME]: [DOCUMENT_EXTENSION] };

export const SAVE_TYPES: PickerFileType[] = [{ description: 'Tessary document', accept: DOCUMENTS }];

export const OPEN_TYPES: PickerFileType[] = [
  { description: 'Tessary and SVG files', accept: { ...DOCUMENTS, 'image/svg+xml': ['.svg', '.svgz'] } },
];

/** The picker's answer; null when the user cancelled it. Any other failure passes. */
export function orCancelled<T>(answer: Promise<T>): Promise<T | null> {
  return answer.catch(error => {
    if ((error as Error)?.name === 'AbortError') return null;
    throw error;
  });
}
