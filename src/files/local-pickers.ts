import { DOCUMENT_EXTENSION, DOCUMENT_MIME } from './format/file-names';

/** File types shown as one group in the browser's pickers. */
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

export const SAVE_TYPES: PickerFileType[] = [
  { description: 'Tessary document', accept: { [DOCUMENT_MIME]: [DOCUMENT_EXTENSION] } },
];

/** Returns the picker's result, or null if the user cancels. Other errors are thrown. */
export function orCanceled<T>(answer: Promise<T>): Promise<T | null> {
  return answer.catch(error => {
    if ((error as Error)?.name === 'AbortError') return null;
    throw error;
  });
}
