import { textBytes } from '../../../engines/pdf/objects/lexer';

/**
 * Returns a test file with one page of 200 by 100 points. `objects` adds objects by their numbers, from 10
 * on.
 */
export function pdfFile(
  content: string,
  {
    resources = '',
    page = '',
    catalog = '',
    objects = {},
  }: Partial<Record<'resources' | 'page' | 'catalog', string>> & {
    objects?: Record<number, string>;
  } = {},
): Uint8Array<ArrayBuffer> {
  const all: Record<number, string> = {
    1: `<< /Type /Catalog /Pages 2 0 R ${catalog} >>`,
    2: '<< /Kids [3 0 R] >>',
    3: `<< /Type /Page /MediaBox [0 0 200 100] /Resources << ${resources} >> /Contents 4 0 R ${page} >>`,
    4: pdfStream('', content),
    ...objects,
  };
  const bodies = Object.entries(all).map(([num, body]) => `${num} 0 obj\n${body}\nendobj\n`);
  return textBytes(`%PDF-1.7\n${bodies.join('')}trailer << /Root 1 0 R >>`);
}

export function pdfStream(entries: string, data: string): string {
  return `<< /Length ${data.length} ${entries} >> stream\n${data}\nendstream`;
}
